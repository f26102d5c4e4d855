#pragma once
#include "server/core/game_server.hpp"

namespace Server::Draws {

int FreeLotteries(Session& player);  // left today

}  // namespace Server::Draws
