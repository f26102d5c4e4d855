#pragma once
#include "server/core/session.hpp"

namespace Server::Rivals {

// True if an inhabitant is free to dance against the player. When few are free, each address gets only one.
bool IsRivalAvailable(Session& player);

}  // namespace Server::Rivals
