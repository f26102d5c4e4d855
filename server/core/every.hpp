#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// At once, and then again and again. Each time is a job of its own: one that fails does not end the rest.
inline void Every(GameServer& server, double seconds, void (*run)(GameServer&)) {
  server.After(0, [&server, run] { run(server); });
  server.After(seconds, [&server, seconds, run] { Every(server, seconds, run); });
}

}  // namespace Server
