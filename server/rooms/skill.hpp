#pragma once
#include "server/core/session.hpp"

namespace Server {

// How well an inhabitant dances this season, from 0 (weakest) to 1 (best): in rounds, on the ladder and in
// guild battles.
double Skill(Session& inhabitant);

}  // namespace Server
