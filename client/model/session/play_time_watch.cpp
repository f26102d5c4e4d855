/*
 * Counts play time from the seconds already played plus the real time since a given moment, and
 * calls back at each warning mark and at the limit. Start stores the limits and callbacks, then
 * Wait sets a timer for the next mark. OnTimer either ends the session or sets the next timer and
 * warns.
 */
#include "client/model/session/play_time_watch.hpp"

#include "client/core/timer_manager.hpp"

void PlayTimeWatch::Start(int playedBefore, double from, Limits given, OnIntChange onWarning,
                          MethodCallback1 onEnd) {
  Stop();
  limits = given;
  before = std::min(playedBefore, limits.end);  // the server may send any number
  since = from;
  warn = std::move(onWarning);
  end = std::move(onEnd);
  Wait();
}

void PlayTimeWatch::Stop() { TimerManager::Instance().DelTimer({this, &PlayTimeWatch::OnTimer}); }

// With the default limits, 10800 played gives 12600; 14400 gives 16200, as the regular step is no
// longer below lastWarning; 16200 gives 18000.
int PlayTimeWatch::Next(int played, const Limits& limits) {
  if (played < limits.begin) return limits.begin;
  if (limits.space > 0) {
    int next = limits.begin + ((played - limits.begin) / limits.space + 1) * limits.space;
    if (next < limits.lastWarning) return next;
  }
  return played < limits.lastWarning ? limits.lastWarning : limits.end;
}

// The 1 ms keeps a timer on the full second from rounding down.
int PlayTimeWatch::SecondsPlayed() const { return before + static_cast<int>(Time::Real() - since + 0.001); }

void PlayTimeWatch::Wait() {
  int wait = Next(SecondsPlayed(), limits) - SecondsPlayed();
  // Past the limit Next still returns limits.end, so the difference can be negative.
  TimerManager::Instance().AddTimer(static_cast<float>(std::max(wait, 0)), {this, &PlayTimeWatch::OnTimer});
}

void PlayTimeWatch::OnTimer(Args) {
  if (SecondsPlayed() >= limits.end) return end();
  // The next timer is set before the warning goes out, so a callback that calls Stop also cancels
  // it.
  Wait();
  if (SecondsPlayed() >= limits.begin) warn(SecondsPlayed());
}
