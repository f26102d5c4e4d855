#pragma once
// Paid messages: the small horn reaches a game server, the big horn and the banner all players.
#include "server/core/session.hpp"

namespace Server::Horns {

void SendMissed(Session& player);  // big horns blown while offline

}  // namespace Server::Horns
