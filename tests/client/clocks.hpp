#pragma once
#include "client/net/client.hpp"
#include "tests/client/playing.hpp"

// The town's clock and the game's.
inline void SetClocks(Player& game, std::int64_t utc) {
  Time::SetUtc(utc);
  game.Seconds(DelayOfTheLine());  // an answer to a ping that was on its way still tells the old time
  Client::Instance().SetServerTime(static_cast<std::uint32_t>(Server::Now()));
}
