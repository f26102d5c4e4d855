#pragma once
// A fight of the ladder, from the moment when two have been paired until both have left its room.
#include "server/rooms/rooms.hpp"

namespace Server::Ladder {

struct Modes {  // a note of the server
  std::vector<int> drawnFrom{kClassic, kFalling, kDrum, kBubble};
};

void BeginFight(Session& master, Session& rival);  // an inhabitant has been taken, and is released here

}  // namespace Server::Ladder
