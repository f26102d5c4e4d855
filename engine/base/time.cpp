/*
 * Real and Utc answer from the thread's frozen Moment if there is one, else from time turned by
 * hand or from the system's clocks. The first Turn captures the current time, so that both go on
 * from there without a jump. After it, Utc is derived from Real, even once UseSystemClock lets
 * time run again.
 */
#include "engine/base/time.hpp"

#include <atomic>
#include <chrono>
#include <ctime>
#include <optional>

#include "engine/base/frozen_clock.hpp"
#include "engine/base/reflect.hpp"

RECORD(Time);
METHODS(Time, Real, Utc, Frame, Game);

namespace {

std::atomic<bool> byHand = false, isSet = false;
std::atomic<double> turned = 0, ahead = 0;  // `ahead` is relative to the system clock
std::atomic<std::int64_t> utcAtStart = 0;

double SteadySeconds() {
  timespec now;
  clock_gettime(CLOCK_BOOTTIME, &now);  // counts while the device sleeps
  // The second of the first call becomes zero, so the results start below 1.
  static const std::time_t first = now.tv_sec;
  return static_cast<double>(now.tv_sec - first) + static_cast<double>(now.tv_nsec) * 1e-9;
}

std::int64_t SystemUtc() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

struct Moment {
  double real;
  std::int64_t utc;
};
thread_local std::optional<Moment> still;  // set while the thread has a FrozenClock

}  // namespace

double Time::Real() {
  if (still) return still->real;
  return byHand ? turned.load() : SteadySeconds() + ahead;
}

std::int64_t Time::Utc() {
  if (still) return still->utc;
  return isSet ? utcAtStart + static_cast<std::int64_t>(Real() * 1000) : SystemUtc();
}

FrozenClock::FrozenClock() : isFirst(!still) {
  // Both values are read before `still` is set, so they come from the clock as it was.
  if (isFirst) still = Moment{Time::Real(), Time::Utc()};
}

FrozenClock::~FrozenClock() {
  if (isFirst) still.reset();
}

void Time::Turn(double seconds) {
  if (!byHand) {
    turned = Real();
    if (!isSet) utcAtStart = SystemUtc() - static_cast<std::int64_t>(turned * 1000);
    isSet = byHand = true;
  }
  turned = turned + seconds;
}

void Time::SetUtc(std::int64_t milliseconds) {
  Turn(0);
  // With 5 seconds turned, 100000 is stored as 95000, and Utc adds the 5000 back.
  utcAtStart = milliseconds - static_cast<std::int64_t>(turned * 1000);
}

// Continues from the current time, so that stored times never lie in the future.
void Time::UseSystemClock() {
  if (byHand.exchange(false)) ahead = turned - SteadySeconds();
}
