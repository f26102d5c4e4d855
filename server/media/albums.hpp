#pragma once
#include "server/core/game_server.hpp"

namespace Server::Albums {
std::vector<int> PhotosOf(GameServer& server, int usersn);  // photos that all may see, the oldest first
}
