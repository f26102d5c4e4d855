#pragma once
#include "engine/base/time.hpp"

// For buttons that delete their row without asking: the next row moves up under the finger, and the second
// half of a double tap would take that one, too.
class DoubleTap {
 public:
  static bool IsSecond() {
    constexpr double kLongest = 0.5;  // seconds between the two
    const double now = Time::Real();
    return now - std::exchange(last, now) < kLongest;
  }

 private:
  static inline double last = -1;
};
