#pragma once

namespace Server {

class GameServer;

// True when something has been released since the last call: before the next request the server reads it,
// else whoever pays right then would be refused.
bool IsReleased(GameServer& server);

}  // namespace Server
