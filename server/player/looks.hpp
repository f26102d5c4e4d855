#pragma once
// Updates the portrait to the player's current hair and skin.
#include "server/player/players.hpp"

namespace Server::Looks {

void RenewPortrait(GameServer& server, int usersn);
void Update(Session& player);  // call after changing worn items; raises LooksChanged

}  // namespace Server::Looks
