#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// In the server's notes. The program game_server may switch it off: then everybody is past the guide.
struct NoviceGuiding {
  bool isOn = true;
};

// A unit that no client can judge: it hears of it when it asks again. True when that is new.
bool FinishGuideUnit(GameServer& server, int usersn, int unit);
bool HasFinishedGuideUnit(GameServer& server, int usersn, int unit);  // or is past the guide

}  // namespace Server
