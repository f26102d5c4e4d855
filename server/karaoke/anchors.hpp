#pragma once
// Anchors sing songs that their audience pays for. Players become anchors with ANCHOR_STARS karaoke stars. An
// anchor's room closes when the anchor leaves.
#include "server/karaoke/karaoke.hpp"

namespace Server::Anchors {

constexpr int kOwnRoom = 0;  // room number that opens the anchor's room

bool IsAnchor(GameServer& server, int usersn);
void Appoint(GameServer& server, int usersn);  // makes a player an anchor, regardless of stars
int Of(Room& room);                            // the room's anchor; 0 in other rooms
int Price(Room& room);                         // diamonds per request
Room& OpenRoom(Session& player);               // seats the anchor; refuses others

// Pays for a request that was sung, or refunds it. Returns the popularity that the anchor earned.
int PayOrRefund(Room& room, const Qm::AnchorSong& request, bool wasSung);

}  // namespace Server::Anchors
