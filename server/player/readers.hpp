#pragma once
// Open lists follow: whoever has asked for one within an hour may have it open, and is told what changes in
// it, at the pace of Session::Pace.
#include "engine/base/time.hpp"
#include "server/core/days.hpp"

namespace Server {

// A note of a session, one for each list: `reader.notes.Of<Reading<Friends>>().Begins()`.
template <class List>
class Reading {
 public:
  void Begins() { until = Time::Real() + kHour; }
  bool GoesOn() const { return Time::Real() < until; }

 private:
  double until = 0;
};

}  // namespace Server
