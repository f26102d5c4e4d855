#pragma once
// Open lists follow: whoever has asked for one not long ago may have it open, and is told what changes in it.
#include "engine/base/time.hpp"
#include "server/core/days.hpp"

namespace Server {

// A note of a session, one for each list: `reader.notes.Of<Reading<Friends>>().Begins()`.
template <class List>
class Reading {
 public:
  void Begins() { until = Time::Real() + 10 * kMinute; }
  bool GoesOn() const { return Time::Real() < until; }

 private:
  double until = 0;
};

}  // namespace Server
