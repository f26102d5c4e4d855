#pragma once
// Paid messages: the small horn reaches a game server, the big horn and the banner all players.
#include "server/core/session.hpp"

namespace Server::Horns {

void SendMissed(Session& player);  // sends the big horns that the player missed

}  // namespace Server::Horns
