#pragma once
#include "server/core/game_server.hpp"

namespace Server::Sale {

// True while the player has paid for this item with a group that is not full yet.
bool IsAwaited(GameServer& server, int usersn, int code);

}  // namespace Server::Sale
