#pragma once
#include "engine/base/calendar.hpp"
#include "engine/base/time.hpp"

// Sets the date before a fixture's server starts, as its first base: after a later change of the clock, the
// server would still have another day's battles.
struct BeginsOn {
  explicit BeginsOn(Date local) {
    Time::SetUtc(local.FromLocal());
    Time::Release();
  }
};
