// Records requests for the tests; the real server records none.
#include "server/core/game_server.hpp"

namespace {
const bool records = GameServer::recordsRequests = true;
}
