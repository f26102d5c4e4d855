#pragma once
#include "server/rooms/rooms.hpp"

namespace Server {

// Delayed jobs of rooms. Closing a room drops its jobs, which may wait for hours while thousands of rooms
// open and close.
struct RoomJob {
  std::weak_ptr<Room> room;
  std::function<void(Room&)> run;
};
void RunLater(GameServer& server, double seconds, RoomJob job);

}  // namespace Server
