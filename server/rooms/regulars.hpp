#pragma once
#include "server/rooms/rooms.hpp"

namespace Server::Regulars {

// Makes an inhabitant leave the room and be free again. Does nothing during a song, or where the room needs
// the inhabitant.
void LeaveRoom(Session& inhabitant);
// Sends no new inhabitants after a newcomer's first show, while the guide leads the newcomer to a present.
void StopFilling(Room& room);
bool IsOnTheWay(Session& inhabitant, int room);
bool HasPlaceFor(Room& room, int usersn = 0);  // counts seats that an inhabitant would give up

}  // namespace Server::Regulars
