#pragma once

// While one lives, Time stands still for its thread: who looks at the clock again sees the same. One within
// another changes nothing.
class StillClock {
 public:
  StillClock();
  ~StillClock();
  StillClock(const StillClock&) = delete;

 private:
  bool isFirst;
};
