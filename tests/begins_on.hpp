#pragma once
#include "engine/base/calendar.hpp"
#include "engine/base/time.hpp"

// The first base of a fixture whose server begins on a certain day. One that only came there with the clock
// would still have the battles and offers of another day.
struct BeginsOn {
  explicit BeginsOn(Date local) {
    Time::SetUtc(local.FromLocal());
    Time::Release();
  }
};
