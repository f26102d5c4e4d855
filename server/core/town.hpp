#pragma once
#include <string>

namespace Server {

class GameServer;

// Identifies this server to clients, which keep a player's data apart for each: drawn once, and kept in the
// database. Not for the server's own thread.
std::string TownId(GameServer& server);

}  // namespace Server
