#pragma once

// While a StillClock exists, Time::Real and Time::Utc stand still on its thread. Nested ones have no effect.
class StillClock {
 public:
  StillClock();
  ~StillClock();
  StillClock(const StillClock&) = delete;

 private:
  bool isFirst;
};
