#pragma once
// What letters consist of; Mail::Send is in players.hpp.
#include "server/player/players.hpp"

namespace Server::Mail {

// The head of a letter that a player sends.
Qm::PacketNoteInfoLite From(GameServer& server, int usersn, Qm::NOTE_TYPE type);
void Attach(Qm::PacketNoteInfoLite& head, int code, int count);

}  // namespace Server::Mail
