// How letters get into a player's box.
#include "server/player/players.hpp"

namespace Server {

namespace {
constexpr std::size_t kMostLetters = 100;
}

void Mail::Send(GameServer& server, int usersn, Qm::PacketNoteInfoLite head, const std::string& text) {
  Require(Players::Exists(server, usersn) && head.pid.size() == head.pidcnt.size(),
          Qm::ret_error_code::ERROR_OPERATE_FAILED);
  auto& box = server.store.Get<Kept::Mailbox>(usersn);
  if (box.letters.size() >= kMostLetters) {
    auto oldest = std::ranges::find_if(box.letters, [](auto& letter) { return letter->head->pid.empty(); });
    if (oldest != box.letters.end()) box.letters.erase(oldest);
  }
  head.id = ++box.last;
  head.sec = Now();
  auto& letter = *box.letters.emplace_back(std::make_shared<Kept::Letter>());
  letter.head = std::make_shared<Qm::PacketNoteInfoLite>(std::move(head));
  letter.text = text;
  Dots::Light(server, usersn, Qm::REDPOINT::REDPOINT_NOTE);
}

}  // namespace Server
