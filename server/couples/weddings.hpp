#pragma once
// Wedding rooms. An engaged couple pays for its garden once, and may open it until its time is over. The two
// have the first two slots, whoever is there; guests watch, and some of them help.
#include "server/rooms/rooms.hpp"

namespace Server::Weddings {

bool Is(const Room& room);
int CoupleOf(Room& room);                      // whose wedding it is
Room* RoomOf(GameServer& server, int couple);  // none while it is closed
bool IsHost(Room& room, int usersn);           // one of the two
void Close(GameServer& server, int couple);    // everybody is put out

}  // namespace Server::Weddings
