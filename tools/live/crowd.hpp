#pragma once
#include "server/core/game_server.hpp"

// Simulated players who stroll about the square, for tests and benchmarks.
namespace Crowd {

constexpr int kFirstNumber = 800000001;  // number of Dancer 1; the others follow

void AddPlayers(GameServer& server, int people);
int CountPlayersWithPosition();  // also inhabitants, and players without an avatar

}  // namespace Crowd
