#pragma once
#include "client/net/client.hpp"
#include "tests/client/playing.hpp"

// Sets the server's and the client's clocks.
inline void SetClocks(Player& game, std::int64_t utc) {
  Time::SetUtc(utc);
  game.Seconds(ConnectionDelay());  // waits for ping answers that still have the old time
  Client::Instance().SetServerTime(static_cast<std::uint32_t>(Server::Now()));
}
