#pragma once
#include "server/core/game_server.hpp"

// People who stroll about the square, for tests, pictures and measurements of a full one.
namespace Crowd {

constexpr int kFirstNumber = 800000001;  // Dancer 1; the others follow

void Gather(GameServer& server, int people);
int Placed();  // of whom the client knows where they are, with the town's own

}  // namespace Crowd
