#pragma once
#include "client/core/callbacks.hpp"

// Warns minors about their playing time, and ends the session at the limit.
class PlayTimeWatch : public Object {
 public:
  struct Limits {  // seconds of play
    int begin = 10800, space = 1800, lastWarning = 16200, end = 18000;
  };
  void Start(int playedBefore, double since, Limits limits, OnIntChange warn, MethodCallback1 end);
  void Stop();

  // Seconds of play at which the next warning or the end is due.
  static int Next(int played, const Limits& limits);

 private:
  int SecondsPlayed() const;
  void Wait();
  void OnTimer(Args);

  Limits limits;
  int before = 0;
  double since = 0;
  OnIntChange warn;
  MethodCallback1 end;
};
