#pragma once
#include "server/core/session.hpp"

namespace Server {

// How well one of the town's people dances this season, from 0 for the weakest to 1 for the best: in rounds,
// on the ladder and in the guild battle.
double Skill(Session& inhabitant);

}  // namespace Server
