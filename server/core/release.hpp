#pragma once

namespace Server {

class GameServer;

// True if a release was written since the previous call. The caller loads it before the next request: else a
// purchase right then would be refused.
bool CheckForNewRelease(GameServer& server);

}  // namespace Server
