#pragma once
// The portrait shows the player's current hair and skin.
#include "server/player/players.hpp"

namespace Server::Looks {

void RenewPortrait(GameServer& server, int usersn);
void Update(Session& player);  // after changing worn items: also raises LooksChanged

}  // namespace Server::Looks
