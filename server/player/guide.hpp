#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// Server state. The program game_server may switch it off: then all players count as past the guide.
struct NoviceGuiding {
  bool isOn = true;
};

// Finishes a unit that clients cannot judge; they see it at the next request. False if it already was.
bool FinishGuideUnit(GameServer& server, int usersn, int unit);
bool HasFinishedGuideUnit(GameServer& server, int usersn, int unit);  // also true if the guide is off

}  // namespace Server
