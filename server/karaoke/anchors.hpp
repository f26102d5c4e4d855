#pragma once
// Anchors sing what their audience pays for. A player is one from ANCHOR_STARS karaoke stars on. An anchor's
// room is open for as long as the anchor is in it.
#include "server/karaoke/karaoke.hpp"

namespace Server::Anchors {

constexpr int kOwnRoom = 0;  // as a room's number: who enters it opens it

bool Is(GameServer& server, int usersn);
void Appoint(GameServer& server, int usersn);  // whatever their stars
int Of(Room& room);                            // 0 in rooms of other kinds
int Price(Room& room);                         // of a request, in diamonds
Room& OpenRoom(Session& player);               // refuses all but anchors, and seats them

// What was paid for a request is kept until it has been sung, or will not be. Gives the anchor's popularity.
int Settle(Room& room, const Qm::AnchorSong& request, bool wasSung);

}  // namespace Server::Anchors
