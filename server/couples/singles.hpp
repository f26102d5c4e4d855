#pragma once
#include "server/core/session.hpp"

namespace Server::Singles {

// Whether many inhabitants of this one's gender are single. Else they are kept for those who come later.
bool AreMany(Session& inhabitant);
// Whether she says yes to the player, at once: while only a few are single, each address has one of them, so
// that nobody takes them all.
bool SaysYes(Session& inhabitant, int player);

}  // namespace Server::Singles
