#pragma once
// Wedding rooms. An engaged couple pays for its garden once, and may open it until its time is over. The
// first two slots are the couple's; guests watch, and some help.
#include "server/rooms/rooms.hpp"

namespace Server::Weddings {

bool IsWeddingRoom(const Room& room);
int CoupleOf(Room& room);                      // the couple that marries there
Room* RoomOf(GameServer& server, int couple);  // null while closed
bool IsHost(Room& room, int usersn);           // true for the two who marry
void Close(GameServer& server, int couple);    // gives rewards still due, and kicks everybody

}  // namespace Server::Weddings
