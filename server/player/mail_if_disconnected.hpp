#pragma once
// MailIfDisconnected is for one-time messages on a connection that may be dead. If it ends before the
// client's next sign of life, runs `write`, which stores the news, for example as a letter.
#include "server/core/game_server.hpp"

namespace Server {

struct SignOfLife {              // raised when a request proves that the client is still there
  std::optional<int> untouched;  // seconds since the player last touched the screen, if reported
};

void MailIfDisconnected(Session& player, std::function<void()> write);

}  // namespace Server
