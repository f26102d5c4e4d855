// Blessings for couples, and the boards that show them.
#include "client/protocol/messages/blessings.hpp"

#include <ranges>

#include "client/protocol/messages/rewards.hpp"
#include "server/core/checks.hpp"
#include "server/couples/couples.hpp"
#include "server/player/news.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kPage = 10, kAllCouples = 1;
constexpr std::size_t kMostKept = 100, kLongest = 60;
constexpr int kSameWish = 60;  // seconds in which equal wishes count as one

void TellPrice(Session& player, const CS_PacketBlesscostReq&, CS_PacketBlesscostRes& answer) {
  answer.blesscost = player.server.catalogue.Value("BLESS_PRICE");
}

// True for a repeated request, after a lost answer.
bool HasJustWished(const Kept::Couple& couple, int usersn, const std::string& words) {
  // Equal words from the same sender count as repeated after 59 seconds, but not after 60. Without
  // abs, a clock set back would give a negative age and make an old blessing look recent.
  return std::ranges::any_of(couple.blessings, [&](auto& blessing) {
    return blessing->usersn == usersn && blessing->content == words &&
           std::abs(Now() - blessing->date) < kSameWish;
  });
}

// Makes room by removing one blessing. `senders` has the order of couple.blessings, so the index
// that PickToDrop returns fits both. A sender counts as followed if at least one of the partners
// follows them.
void DropABlessing(GameServer& server, Kept::Couple& couple) {
  std::vector<int> senders;
  for (auto& blessing : couple.blessings) senders.push_back(blessing->usersn);
  const auto first = Relations::PickToDrop(server, senders, [&](int sender) {
    return std::ranges::any_of(couple.partners,
                               [&](int partner) { return Relations::Follows(server, partner, sender); });
  });
  couple.blessings.erase(couple.blessings.begin() + static_cast<std::ptrdiff_t>(first));
}

// Checks everything before the payment, because nothing after it gives the money back.
void Bless(Session& player, const CS_PacketBlessReq& request, CS_PacketBlessRes& answer) {
  auto& server = player.server;
  answer.coupleid = request.coupleid;
  auto& couple = Couples::Get(server, request.coupleid);
  // A separated couple keeps its number with an emptied record, so a lack of partners means that
  // there is no such couple. Partners cannot bless themselves.
  Require(!couple.partners.empty() && !std::ranges::count(couple.partners, player.usersn),
          ERROR_COUPLE_NO_EXISTS);
  for (int partner : couple.partners)
    Require(!Relations::HasBlocked(server, partner, player.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  RequireReadable(request.content, kLongest);
  // Must come before Pay, or a request sent again would be paid twice.
  Require(!HasJustWished(couple, player.usersn, request.content), ERROR_SOCIAL_OPERATE_REPEAT);
  Wallet::Pay(player, MONEYTYPE::GCASH, server.catalogue.Value("BLESS_PRICE"), ERROR_COUPLE_BLESS_NOMONEY);
  couple.blessed += server.catalogue.Value("BLESS_GOT");
  auto& blessing = *couple.blessings.emplace_back(std::make_shared<UserBlessInfo>());
  // The counter only rises, so the id of a deleted blessing is not given to a later one of the
  // same couple.
  blessing.id = ++couple.lastBlessing;
  blessing.usersn = player.usersn;
  blessing.nick = Players::Base(server, player.usersn).nick;
  blessing.content = request.content;
  blessing.date = Now();
  // The new blessing is already in the list: the 101st brings it to 101 and one is dropped, which
  // may be any of them.
  if (couple.blessings.size() > kMostKept) DropABlessing(server, couple);
  for (int partner : couple.partners)
    News::WriteAbout(server, partner, MessageType::MessageType_Bless, player.usersn, blessing.id);
  Couples::SendInfo(server, request.coupleid);
}

void ListOwnBlessings(Session& player, const CS_PacketBlessInfoReq&, CS_PacketBlessInfoRes& answer) {
  // New blessings are appended, so the reversed view shows the latest first. A single player gets
  // an empty list.
  if (const int couple = Couples::Of(player.server, player.usersn))
    for (auto& blessing : Couples::Get(player.server, couple).blessings | std::views::reverse)
      answer.blessinfo.push_back(Renewed(player.server, blessing->usersn, *blessing));
}

void Delete(Session& player, const CS_PacketBlessDelReq& request, CS_PacketBlessDelRes& answer) {
  answer.id = request.id;
  auto& couple = Couples::RequireCouple(player, ERROR_COUPLE_NO_EXISTS);
  // Ids are counted per couple, so they are looked up only in the player's own. Ids that are not
  // there match nothing, and either partner may delete.
  std::erase_if(couple.blessings,
                [&](auto& blessing) { return std::ranges::count(request.id, blessing->id); });
  // Bless wrote news to both partners, so it is withdrawn from both; otherwise one would keep news
  // of a blessing that is gone.
  for (int partner : couple.partners)
    News::Withdraw(player.server, partner, [&](auto& news) {
      return news.type == MessageType::MessageType_Bless && std::ranges::count(request.id, news.about);
    });
  Couples::SendInfo(player.server,
                    Couples::Of(player.server, player.usersn));  // the partner may be viewing the list
}

// Lists the most blessed first. The friends' board lists each couple once, even if both partners are friends.
void List(Session& player, const CS_PacketBlessListReq& request, CS_PacketBlessListRes& answer) {
  auto& server = player.server;
  answer.page = request.page;
  answer.type = request.type;
  // A copy, since the lines below erase and sort, which must not touch the ranking kept in the
  // server's notes.
  auto couples = Couples::CouplesByCloseness(server);
  if (request.type != kAllCouples) {
    std::set<int> ofFriends;
    // Somebody without a couple adds 0, which matches no couple in the list.
    for (int usersn : Relations::Followed(server, player.usersn))
      SkipIfDamaged(server, [&] { ofFriends.insert(Couples::Of(server, usersn)); });
    std::erase_if(couples, [&](int couple) { return !ofFriends.contains(couple); });
  }
  // Being stable, the sort leaves equally blessed couples in order of closeness.
  std::ranges::stable_sort(couples, std::greater(),
                           [&](int couple) { return Couples::Get(server, couple).blessed; });
  // The page is clamped before it is multiplied, so a huge one cannot overflow. With 25 couples,
  // page 3 starts at 20, and page 1000 becomes 26 and starts at 250, past the end, which gives an
  // empty list. Zero or less gives the first page.
  const int from = (std::clamp(request.page, 1, static_cast<int>(couples.size()) + 1) - 1) * kPage;
  for (int couple : couples | std::views::drop(from) | std::views::take(kPage))
    SkipIfDamaged(server, [&] {
      // Added to the answer only once it is complete, so a damaged record leaves no half-filled
      // line.
      auto line = std::make_shared<CoupleBlessInfo>();
      line->coupleid = couple;
      line->bless = Couples::Get(server, couple).blessed;
      line->couple = Couples::Info(server, couple);
      answer.couplebless.push_back(line);
    });
}

const Handlers kBlessings{Answer(TellPrice), Answer(Bless), Answer(ListOwnBlessings), Answer(Delete),
                          Answer(List)};

}  // namespace

}  // namespace Server
