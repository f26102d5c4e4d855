#pragma once
// Days begin at midnight on the server's machine, which tells its clocks to the clients at sign-in.
#include "server/core/game_server.hpp"

namespace Server {

constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;  // seconds

int DayOf(int time);              // since 1970
int Midnight(int daysLater = 0);  // when today began, or a later day will

struct NewDay {};  // raised for each player who is there when one begins

// A wait from now on is the longest one: what stands in the records may be by a clock that ran ahead.
inline void Shorten(int& until, int longest) { until = std::min(until, Now() + longest); }

// For what is counted by the day: true when `day` is another one, and from then on it is today.
inline bool TurnToToday(int& day) {
  const int today = DayOf(Now());
  return std::exchange(day, today) != today;
}

}  // namespace Server
