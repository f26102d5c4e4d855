#pragma once
#include "server/rooms/rooms.hpp"

namespace Server {

// What rooms will do later. It ends with them: they open and close by the thousand, while some of their jobs
// wait for hours.
struct RoomJob {
  std::weak_ptr<Room> room;
  std::function<void(Room&)> run;
};
void RunLater(GameServer& server, double seconds, RoomJob job);

}  // namespace Server
