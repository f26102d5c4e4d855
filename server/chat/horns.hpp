#pragma once
// Lines that are paid for: the small horn reaches a game server, the big horn and the banner everybody.
#include "server/core/session.hpp"

namespace Server::Horns {

void CatchUp(Session& player);  // sends the latest big horns that he has missed

}  // namespace Server::Horns
