#pragma once
#include "engine/base/calendar.hpp"
#include "engine/base/time.hpp"

// A fixture's first base: sets the date before its server starts, which would otherwise plan another day's
// battles.
struct BeginsOn {
  explicit BeginsOn(Date local) {
    Time::SetUtc(local.LocalToUtc());
    Time::UseSystemClock();
  }
};
