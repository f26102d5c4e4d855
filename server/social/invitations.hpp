#pragma once
// Newcomers who used a player's invite code, and the inviter's rewards.
#include "server/core/game_server.hpp"

namespace Server::Invitations {

void AddNewcomer(GameServer& server, int inviter, int newcomer);

}  // namespace Server::Invitations
