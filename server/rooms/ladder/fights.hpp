#pragma once
// A fight of the ladder, from the moment when two have been paired until both have left its room.
#include "server/rooms/rooms.hpp"

namespace Server::Ladder {

struct Modes {  // a note of the server
  std::vector<int> drawnFrom{kClassic, kFalling, kDrum, kBubble};
};

// Who keeps leaving before the music would keep others from every fight: he meets inhabitants for a while.
// His address counts, or he would come back as somebody else.
bool RunsAway(Session& player);

void BeginFight(Session& master, Session& rival);  // takes an inhabitant, and lets him go again

}  // namespace Server::Ladder
