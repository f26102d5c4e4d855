#pragma once
// A ladder fight, from pairing two players until both have left the room.
#include "server/rooms/rooms.hpp"

namespace Server::Ladder {

struct Modes {  // server state: modes that the ladder draws from
  std::vector<int> drawnFrom{kClassic, kFalling, kDrum, kBubble};
};

// Players who keep leaving before the music meet no players of other addresses for a while. Counted by
// address, so that another account does not help.
bool KeepsLeaving(Session& player);

void BeginFight(Session& master, Session& rival);  // reserves `rival` if an inhabitant

}  // namespace Server::Ladder
