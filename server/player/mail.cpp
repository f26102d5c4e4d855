// How letters are written, and get into a player's box.
#include "server/player/mail.hpp"

namespace Server {

using namespace Qm;

namespace {
constexpr std::size_t kMostLetters = 100;
}

PacketNoteInfoLite Mail::From(GameServer& server, int usersn, NOTE_TYPE type) {
  auto& base = Players::Base(server, usersn);
  PacketNoteInfoLite head;
  head.type = type;
  head.sendersn = usersn;
  head.sendernick = base.nick;
  head.senderlevel = base.level;
  head.sendericon = base.icon;
  head.senderurl = base.headurl;
  head.senderurlmd5 = base.headmd5;
  return head;
}

void Mail::Attach(PacketNoteInfoLite& head, int code, int count) {
  head.pid.push_back(code);
  head.pidcnt.push_back(count);
  head.isitem.push_back(true);
}

void Mail::Send(GameServer& server, int usersn, PacketNoteInfoLite head, const std::string& text) {
  Require(Players::Exists(server, usersn) && head.pid.size() == head.pidcnt.size(),
          ret_error_code::ERROR_OPERATE_FAILED);
  auto& box = server.store.Get<Kept::Mailbox>(usersn);
  if (box.letters.size() >= kMostLetters) {
    auto oldest = std::ranges::find_if(box.letters, [](auto& letter) { return letter->head->pid.empty(); });
    if (oldest != box.letters.end()) box.letters.erase(oldest);
  }
  head.id = ++box.last;
  head.sec = Now();
  auto& letter = *box.letters.emplace_back(std::make_shared<Kept::Letter>());
  letter.head = std::make_shared<PacketNoteInfoLite>(std::move(head));
  letter.text = text;
  Dots::Light(server, usersn, REDPOINT::REDPOINT_NOTE);
}

}  // namespace Server
