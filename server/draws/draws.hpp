#pragma once
#include "server/core/game_server.hpp"

namespace Server::Draws {

int FreeLotteriesLeft(Session& player);  // today

}  // namespace Server::Draws
