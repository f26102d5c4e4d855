#pragma once
#include "server/core/session.hpp"

namespace Server::Rivals {

// Whether an inhabitant has time to dance against the player. While only a few are free, an address has one
// rival, so that nobody takes them all.
bool HaveTime(Session& player);

}  // namespace Server::Rivals
