#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// Calls `run` now, and then every `seconds`. Each call is a separate job: a failure does not stop later ones.
inline void Every(GameServer& server, double seconds, void (*run)(GameServer&)) {
  server.After(0, [&server, run] { run(server); });
  server.After(seconds, [&server, seconds, run] { Every(server, seconds, run); });
}

// Calls `run` now, and then every `seconds` while the player is online.
inline void Every(Session& player, double seconds, void (*run)(Session&)) {
  player.After(0, run);
  player.After(seconds, [seconds, run](Session& player) { Every(player, seconds, run); });
}

// Calls `run` for each record's number, ascending: a job each, so that a damaged record stops no others.
template <class Record>
void ForEachRecord(GameServer& server, void (*run)(GameServer&, int number)) {
  for (int number : server.store.Numbers<Record>())
    server.After(0, [&server, run, number] { run(server, number); });
}

}  // namespace Server
