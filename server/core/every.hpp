#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// At once, and then again and again. Each time is a job of its own: one that fails does not end the rest.
inline void Every(GameServer& server, double seconds, void (*run)(GameServer&)) {
  server.After(0, [&server, run] { run(server); });
  server.After(seconds, [&server, seconds, run] { Every(server, seconds, run); });
}

// For as long as the player is there.
inline void Every(Session& player, double seconds, void (*run)(Session&)) {
  player.After(0, run);
  player.After(seconds, [seconds, run](Session& player) { Every(player, seconds, run); });
}

// With each record that there is, by its number. Each has a job of its own: one that is damaged keeps nobody
// else's.
template <class Record>
void ForEach(GameServer& server, void (*run)(GameServer&, int number)) {
  for (int number : server.store.Numbers<Record>())
    server.After(0, [&server, run, number] { run(server, number); });
}

}  // namespace Server
