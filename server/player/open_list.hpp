#pragma once
// Updates open lists: a client that requested one within an hour may have it open, and gets its changes,
// rate-limited.
#include "engine/base/time.hpp"
#include "server/core/days.hpp"

namespace Server {

// Session state, one per list: `reader.notes.Of<OpenList<Friends>>().NoteRequest()`.
template <class List>
class OpenList {
 public:
  void NoteRequest() { until = Time::Real() + kHour; }
  bool MayBeOpen() const { return Time::Real() < until; }

 private:
  double until = 0;
};

}  // namespace Server
