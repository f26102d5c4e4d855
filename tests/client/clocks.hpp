#pragma once
#include "client/net/client.hpp"
#include "tests/client/playing.hpp"

// Server and client clocks.
inline void SetClocks(Player& game, std::int64_t utc) {
  Time::SetUtc(utc);
  game.Seconds(ConnectionDelay());  // a ping answer under way still has the old time
  Client::Instance().SetServerTime(static_cast<std::uint32_t>(Server::Now()));
}
