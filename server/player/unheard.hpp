#pragma once
// For one-time messages on a connection that may be dead. If it ends before the player is heard again,
// `write` leaves something permanent, such as a letter.
#include "server/core/game_server.hpp"

namespace Server {

struct Pings {              // raised on signs of life
  bool hasTouched = false;  // touched the screen since the last ping
};

void WriteIfLost(Session& player, std::function<void()> write);

}  // namespace Server
