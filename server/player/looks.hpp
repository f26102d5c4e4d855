#pragma once
// The portrait shows the hair and the skin that a player has now.
#include "server/player/players.hpp"

namespace Server::Looks {

void RenewPortrait(GameServer& server, int usersn);
void Change(Session& player);  // after a change of what the player wears: raises LooksChanged, too

}  // namespace Server::Looks
