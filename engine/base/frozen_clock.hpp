#pragma once

// While a FrozenClock exists, Time::Real and Time::Utc stand still on its thread. Nested ones have no effect.
class FrozenClock {
 public:
  FrozenClock();
  ~FrozenClock();
  FrozenClock(const FrozenClock&) = delete;

 private:
  bool isFirst;
};
