#pragma once
#include "server/core/session.hpp"

namespace Server::Singles {

// True if many inhabitants of this gender are single. Else they are reserved for later players.
bool AreEnough(Session& inhabitant);
// True if `inhabitant` accepts `player`, and is then taken. While few are single, each IP address gets one.
bool SaysYes(Session& inhabitant, int player);

}  // namespace Server::Singles
