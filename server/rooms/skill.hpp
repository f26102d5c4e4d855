#pragma once
#include "server/core/session.hpp"

namespace Server {

// Returns an inhabitant's dancing skill this season, from 0 (weakest) to 1 (best). It counts in rounds, on
// the ladder and in guild battles.
double Skill(Session& inhabitant);

}  // namespace Server
