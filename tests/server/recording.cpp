// Tests ask a server what it has received; the real one remembers no request.
#include "server/core/game_server.hpp"

namespace {
const bool records = GameServer::recordsRequests = true;
}
