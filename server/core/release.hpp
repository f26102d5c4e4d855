#pragma once

namespace Server {

class GameServer;

// True if there was a release since the last call: the server loads it before the next request, else a
// purchase right then would be refused.
bool CheckForNewRelease(GameServer& server);

}  // namespace Server
