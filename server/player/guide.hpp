#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// Server state. The program game_server may switch it off: then all players count as past the guide.
struct NoviceGuiding {
  bool isOn = true;
};

// For units that clients cannot judge: they learn of it at their next request. True if newly finished.
bool FinishGuideUnit(GameServer& server, int usersn, int unit);
bool HasFinishedGuideUnit(GameServer& server, int usersn, int unit);  // also true if the guide is off

}  // namespace Server
