#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// Server state: the program game_server may switch the novice guide off. Then all players count as past it.
struct NoviceGuiding {
  bool isOn = true;
};

// Finishes a unit that clients cannot judge; they see it at their next request. False if already finished.
bool FinishGuideUnit(GameServer& server, int usersn, int unit);
bool HasFinishedGuideUnit(GameServer& server, int usersn, int unit);  // also true if the guide is off

}  // namespace Server
