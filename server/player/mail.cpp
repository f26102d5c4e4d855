// Writes and delivers letters.
#include "server/player/mail.hpp"

#include "server/core/damaged_record.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;

namespace {
constexpr std::size_t kLongestTitle = 60;

// Limits bills and plain letters separately, so that each displaces only its own kind. Letters with
// attachments stay, and displace nothing.
void DropExcessLetters(GameServer& server, int usersn, std::vector<std::shared_ptr<Kept::Letter>>& letters) {
  auto keep = [&](std::size_t most, bool (*isOne)(const PacketNoteInfoLite&)) {
    std::vector<std::shared_ptr<Kept::Letter>> ones;
    std::ranges::copy_if(letters, std::back_inserter(ones),
                         [&](auto& letter) { return isOne(*letter->head); });
    if (ones.size() > most)
      std::erase(letters,
                 *Relations::PickToDrop(server, usersn, ones, [](auto& one) { return one.head->sendersn; }));
  };
  keep(Mail::kMostBills, Mail::IsBill);
  keep(Mail::kMostLetters, [](auto& head) { return head.pid.empty(); });
}

}  // namespace

PacketNoteInfoLite Mail::MakeLetterHead(GameServer& server, int usersn, NOTE_TYPE type) {
  PacketNoteInfoLite head;
  head.type = type;
  FillPlayerFields(head, Players::Base(server, usersn));
  return head;
}

void Mail::Attach(PacketNoteInfoLite& head, int code, int count) {
  head.pid.push_back(code);
  head.pidcnt.push_back(count);
  head.isitem.push_back(true);
}

int Mail::ItemCodeOf(MONEYTYPE money) {
  constexpr int kDiamonds = 700000, kGold = 700001;
  return money == MONEYTYPE::MCASH ? kDiamonds : money == MONEYTYPE::GCASH ? kGold : 0;
}

bool Mail::Send(GameServer& server, int usersn, PacketNoteInfoLite head, const std::string& text) {
  Require(Players::Exists(server, usersn) && head.pid.size() == head.pidcnt.size(),
          ret_error_code::ERROR_OPERATE_FAILED);
  auto& box = server.store.Get<Kept::Mailbox>(usersn);
  head.id = ++box.last;
  head.sec = Now();
  head.titile = Cut(head.titile, 0, kLongestTitle);
  const auto letter = box.letters.emplace_back(std::make_shared<Kept::Letter>());
  letter->head = std::make_shared<PacketNoteInfoLite>(std::move(head));
  letter->text = text;
  DropExcessLetters(server, usersn, box.letters);
  if (!std::ranges::count(box.letters, letter)) return false;
  // The letter counts as sent even if the dot fails, or callers that refund by mail would repeat it.
  SkipIfDamaged(server, [&] { Dots::Light(server, usersn, REDPOINT::REDPOINT_NOTE); });
  return true;
}

}  // namespace Server
