#pragma once
#include "engine/base/calendar.hpp"
#include "engine/base/time.hpp"

// Sets the date before the server starts, so that it plans that day's battles. Must be a fixture's first
// base.
struct StartDate {
  explicit StartDate(Date local) {
    Time::SetUtc(local.LocalToUtc());
    Time::UseSystemClock();
  }
};
