#pragma once
#include "server/core/session.hpp"

namespace Server::Singles {

// True if many inhabitants of this gender are single. While few are, they are kept for later players.
bool AreEnoughSingle(Session& inhabitant);
// True if `inhabitant` accepts `player`, and is then taken. While few are single, each IP address gets one.
bool AcceptsAsPartner(Session& inhabitant, int player);

}  // namespace Server::Singles
