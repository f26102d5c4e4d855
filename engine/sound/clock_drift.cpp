/*
 * Times a gap that stays audible and on one side, then returns its smallest value: 0.05, 0.04 and
 * 0.06 within a second give 0.04.
 */
#include "engine/sound/clock_drift.hpp"

#include <cmath>
#include <utility>

#include "engine/base/time.hpp"

double ClockDrift::LastingGap(double apart) {
  constexpr double kAudible = 0.03, kLasts = 1;  // seconds
  const double now = Time::Real();
  if (std::abs(apart) < kAudible || apart * least <= 0) {
    since = now;
    least = std::abs(apart) < kAudible ? 0 : apart;
    return 0;
  }
  if (std::abs(apart) < std::abs(least)) least = apart;
  return now - since < kLasts ? 0 : std::exchange(least, 0);
}
