#pragma once
#include "engine/base/time.hpp"

// A request whose answer everybody hears: tells whether it is the own one, and keeps a second tap from asking
// again. An answer that got lost blocks nothing for long.
class AwaitedAnswer {
 public:
  bool Begin() {  // false while the last one is still on its way
    if (since && Time::Real() - *since < kPatience) return false;
    since = Time::Real();
    return true;
  }
  bool Waits() const { return since.has_value(); }
  bool End() { return std::exchange(since, std::nullopt).has_value(); }  // false when nothing was asked

 private:
  static constexpr double kPatience = 5;
  std::optional<double> since;
};
