#pragma once
// For one-time messages on a connection that may be dead. If it ends before the client's next sign of life,
// runs `write`, which stores the news, for example as a letter.
#include "server/core/game_server.hpp"

namespace Server {

struct Pings {              // raised on signs of life
  bool hasTouched = false;  // touched the screen since the last ping
};

void WriteIfLost(Session& player, std::function<void()> write);

}  // namespace Server
