// Letters, and what is attached to them.
#include "client/protocol/messages/mail.hpp"

#include "server/player/players.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

int Now() { return static_cast<int>(Time::Utc() / 1000); }

void List(Session& player, const CS_PacketNoteListReq&, CS_PacketNoteListRes& answer) {
  for (auto& letter : player.My<Kept::Mailbox>().letters)
    answer.notelist.emplace_back(Message::Copy(*letter->head))->sec = Now() - letter->head->sec;
}

void Fetch(Session& player, const CS_PacketNoteFetchReq& request, CS_PacketNoteFetchRes&) {
  auto& letters = player.My<Kept::Mailbox>().letters;
  auto letter = std::ranges::find(letters, request.noteid, [](auto& each) { return each->head->id; });
  Require(letter != letters.end(), ERROR_NOTE_FETCH_NOMAIL);
  auto& head = *(*letter)->head;
  for (std::size_t i = 0; i < head.pid.size(); ++i)
    Bag::Give(player.server, player.usersn, head.pid[i], head.pidcnt.at(i));
  letters.erase(letter);
}

const Handlers kMail{Answer(List), Answer(Fetch)};

}  // namespace

void Mail::Send(GameServer& server, int usersn, PacketNoteInfoLite head, const std::string& text) {
  auto& box = server.store.Get<Kept::Mailbox>(usersn);
  head.id = ++box.last;
  head.sec = Now();
  auto& letter = *box.letters.emplace_back(std::make_shared<Kept::Letter>());
  letter.head = std::make_shared<PacketNoteInfoLite>(std::move(head));
  letter.text = text;
  Dots::Light(server, usersn, REDPOINT::REDPOINT_NOTE);
}

}  // namespace Server
