#pragma once
#include <string>

namespace Server {

class GameServer;

// By which games tell this town from others, and keep apart what is a player's in each: drawn once, and kept
// with all that the town knows. Not for the server's own thread.
std::string TownId(GameServer& server);

}  // namespace Server
