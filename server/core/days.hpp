#pragma once
// Days begin at midnight on the server's machine, which sends its time zone to clients at sign-in.
#include "server/core/game_server.hpp"

namespace Server {

constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;  // seconds

int DayOf(int time);              // days since 1970
int Midnight(int daysLater = 0);  // start of today, or of a later day

struct NewDay {};  // raised for each online player at midnight

// Limits a stored deadline to `longest` from now: it may come from a clock that ran ahead.
inline void LimitDeadline(int& until, int longest) { until = std::min(until, Now() + longest); }

// For daily counters: true if `day` is not today, and sets it to today.
inline bool SetToToday(int& day) {
  const int today = DayOf(Now());
  return std::exchange(day, today) != today;
}

}  // namespace Server
