#pragma once
// Newcomers who have made their character with somebody's code, and what they bring him.
#include "server/core/game_server.hpp"

namespace Server::Invitations {

void Welcome(GameServer& server, int inviter, int newcomer);

}  // namespace Server::Invitations
