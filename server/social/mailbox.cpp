// Reading mail, taking attachments, and expiry. A letter with attachments counts as unread until they are
// taken or paid.
#include "server/social/mailbox.hpp"

#include "client/config/rows/gift_codes.hpp"
#include "client/protocol/messages/mail.hpp"
#include "server/core/days.hpp"
#include "server/core/results.hpp"
#include "server/player/boxes.hpp"
#include "server/player/news.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/shop/till.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum NOTE_TYPE;

namespace {

constexpr int kReadStay = 3 * kDay, kUnreadStay = 30 * kDay;
constexpr int kRose = 25001, kWelcomeRoses = 3, kWelcomeCode = 1;

bool HoldsGoods(const PacketNoteInfoLite& head) { return !head.pid.empty() && !Mail::IsBill(head); }

// Returns the player's letters. Drops expired ones, but none with attachments.
auto& Letters(Session& player) {
  auto& letters = player.My<Kept::Mailbox>().letters;
  std::erase_if(letters, [](auto& letter) {
    auto& head = *letter->head;
    return !HoldsGoods(head) && Now() - head.sec > (head.readflag ? kReadStay : kUnreadStay);
  });
  return letters;
}

std::shared_ptr<Kept::Letter> Find(Session& player, int id) {
  for (auto& letter : Letters(player))
    if (letter->head->id == id) return letter;
  return nullptr;
}

void UpdateMailDot(Session& player) {
  if (std::ranges::all_of(Letters(player), [](auto& letter) { return letter->head->readflag; }))
    Dots::Clear(player.server, player.usersn, REDPOINT::REDPOINT_NOTE);
}

std::shared_ptr<PacketNoteInfoLite> LetterHeadForClient(GameServer& server, const Kept::Letter& letter) {
  auto head = Renewed(server, letter.head->sendersn, *letter.head);
  head->sec = Now() - head->sec;
  return head;
}

// Letters with attachments are unlimited, but the list must fit into one message. Plain letters and those
// with attachments are each sure of half the places. Strangers' and read letters are left out first, until
// there is room.
void FitIntoAMessage(Session& reader, std::vector<std::shared_ptr<PacketNoteInfoLite>>& letters) {
  auto left = [&](bool (*isOther)(const PacketNoteInfoLite&)) {
    const auto others = std::ranges::count_if(letters, [&](auto& head) { return isOther(*head); });
    return Mail::kMostLetters - std::min(static_cast<std::size_t>(others), Mail::kMostLetters / 2);
  };
  std::size_t bills = Mail::kMostBills, words = left(HoldsGoods),
              goods = left([](auto& head) { return head.pid.empty(); });
  auto byWeight = letters;
  std::ranges::stable_partition(byWeight, [&](auto& head) {
    return !head->readflag &&
           (!head->sendersn || Relations::Follows(reader.server, reader.usersn, head->sendersn));
  });
  std::set<std::shared_ptr<PacketNoteInfoLite>> shown;
  for (auto& head : byWeight) {
    auto& places = Mail::IsBill(*head) ? bills : HoldsGoods(*head) ? goods : words;
    if (places) --places, shown.insert(head);
  }
  std::erase_if(letters, [&](auto& head) { return !shown.contains(head); });
}

// Lists unread letters first, and then the others; of each, the newest first.
void List(Session& player, const CS_PacketNoteListReq&, CS_PacketNoteListRes& answer) {
  for (auto& letter : Letters(player)) answer.notelist.push_back(LetterHeadForClient(player.server, *letter));
  std::ranges::reverse(answer.notelist);
  std::ranges::stable_partition(answer.notelist, [](auto& head) { return !head->readflag; });
  FitIntoAMessage(player, answer.notelist);
  UpdateMailDot(player);
}

void Read(Session& player, const CS_PacketNoteReadReq& request, CS_PacketNoteReadRes& answer) {
  answer.noteid = request.noteid;
  auto letter = Find(player, request.noteid);
  Require(letter != nullptr, ERROR_READ_NOTE_NOT_EXISTS);
  if (auto& head = *letter->head; head.pid.empty() && !std::exchange(head.readflag, true))
    head.sec = Now();  // restarts its expiry
  answer.noteinfo = LetterHeadForClient(player.server, *letter);
  answer.content = letter->text;
  UpdateMailDot(player);
}

// For a timed gift of an item owned for good. It is not refunded, since inhabitants give too many.
void TellAlreadyOwned(Session& player, int code) {
  auto& catalogue = player.server.catalogue;
  News::Tell(player.server, player.usersn, code, 0,
             catalogue.Text("server_bag_forever_already", catalogue.Item(code)->name));
}

void TakeAttachments(Session& player, const CS_PacketNoteFetchReq& request, CS_PacketNoteFetchRes&) {
  auto letter = Find(player, request.noteid);
  Require(letter && HoldsGoods(*letter->head), ERROR_NOTE_FETCH_NOMAIL);
  auto& head = *letter->head;
  for (std::size_t i = 0; i < head.pid.size(); ++i)
    for (auto [code, count] : Boxes::Contents(player.server, head.pid[i], head.pidcnt[i])) {
      for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
        Require(code != Mail::ItemCodeOf(money) ||
                    Wallet::HasSpaceFor(player.server, player.usersn, money, count),
                kPurseFull);
      if (head.sendersn && count != Bag::kForEver && Till::OwnsForGood(player.server, player.usersn, code))
        TellAlreadyOwned(player, code);
      else
        Bag::Give(player.server, player.usersn, code, count, ERROR_NOTE_FETCH_NO_SLOT);
    }
  if (letter->text.empty()) return void(Mail::RemoveLetter(player, request.noteid));
  head.pid.clear();  // the text expires like other read letters
  head.pidcnt.clear();
  head.readflag = true;
  head.sec = Now();
  UpdateMailDot(player);
}

void Delete(Session& player, const CS_PacketNoteDelReq& request, CS_PacketNoteDelRes& answer) {
  answer.noteid = request.noteid;
  if (auto letter = Find(player, request.noteid); letter && !HoldsGoods(*letter->head))
    Mail::RemoveLetter(player, request.noteid);
}

// Returns the part of the welcome letter with the gift code, or "" if there is no code.
std::string WelcomeCodeText(GameServer& server) {
  for (auto& code : server.Rows<GiftCode>("giftcode"))
    if (code.id == kWelcomeCode) return server.catalogue.Text("server_welcome_code", code.code);
  return "";
}

// Sends new players a first letter from an inhabitant.
void SendWelcomeLetter(Session& player, const Square::Arrived&) {
  auto& server = player.server;
  auto& neighbours = Inhabitants::All(server);
  if (player.My<Kept::Mailbox>().last || neighbours.empty() || std::ranges::count(neighbours, &player))
    return;
  auto head = Mail::MakeLetterHead(server, neighbours.front()->usersn, NOTE_TYPE_SEND);
  head.titile = server.catalogue.Text("server_welcome_title", head.sendernick);
  Mail::Attach(head, kRose, kWelcomeRoses);
  Mail::Send(server, player.usersn, head,
             server.catalogue.Text("server_welcome_letter", Players::Base(server, player.usersn).nick,
                                   WelcomeCodeText(server)));
}

const Handlers kMailbox{Answer(List), Answer(Read), Answer(TakeAttachments), Answer(Delete),
                        When(SendWelcomeLetter)};

}  // namespace

std::shared_ptr<Kept::Letter> Mail::RemoveLetter(Session& player, int id) {
  auto letter = Find(player, id);
  std::erase(Letters(player), letter);
  UpdateMailDot(player);
  return letter;
}

}  // namespace Server
