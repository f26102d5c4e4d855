#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// In the server's notes. Only the program game_server switches it on: in tests, benchmarks and the gallery
// everybody is past the guide.
struct NoviceGuiding {
  bool isOn = false;
};

// A unit that no client can judge: it hears of it when it asks again. True when that is new.
bool FinishGuideUnit(GameServer& server, int usersn, int unit);
bool HasFinishedGuideUnit(GameServer& server, int usersn, int unit);  // or is past the guide

}  // namespace Server
