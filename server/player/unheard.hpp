#pragma once
// What is told once, on a line that may be dead without anybody knowing. Until the player is heard again, the
// end of that line calls for something that stays, such as a letter.
#include "server/core/game_server.hpp"

namespace Server {

struct Pings {              // raised while the line lives
  bool hasTouched = false;  // the screen, since the last ping
};

void WriteIfLost(Session& player, std::function<void()> write);

}  // namespace Server
