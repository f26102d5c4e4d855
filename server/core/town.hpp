#pragma once
#include <string>

namespace Server {

class GameServer;

// Returns the id by which clients keep this server's data apart from that of others: drawn once, and stored
// in the database. Call it from other threads than the server's.
std::string TownId(GameServer& server);

}  // namespace Server
