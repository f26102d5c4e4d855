#pragma once
#include "server/player/players.hpp"

namespace Server::Mail {

// The head of a letter that a player sends.
Qm::PacketNoteInfoLite From(GameServer& server, int usersn, Qm::NOTE_TYPE type);
void Attach(Qm::PacketNoteInfoLite& head, int code, int count);

// Out of the player's own box; none when it is not there.
std::shared_ptr<Kept::Letter> TakeOut(Session& player, int id);

}  // namespace Server::Mail
