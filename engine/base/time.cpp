#include "engine/base/time.hpp"

#include <atomic>
#include <chrono>
#include <ctime>

#include "engine/base/reflect.hpp"

RECORD(Time);
METHODS(Time, Real, Utc, Frame, Game);

namespace {

std::atomic<bool> byHand = false;
std::atomic<double> turned = 0;
std::atomic<std::int64_t> utcAtStart = 0;

double Steady() {
  timespec now;
  clock_gettime(CLOCK_BOOTTIME, &now);  // goes on while the device sleeps
  static const std::time_t first = now.tv_sec;
  return static_cast<double>(now.tv_sec - first) + static_cast<double>(now.tv_nsec) * 1e-9;
}

std::int64_t SystemUtc() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

}  // namespace

double Time::Real() { return byHand ? turned.load() : Steady(); }

std::int64_t Time::Utc() {
  return byHand ? utcAtStart + static_cast<std::int64_t>(turned * 1000) : SystemUtc();
}

void Time::Turn(double seconds) {
  if (!byHand) {
    turned = Steady();
    utcAtStart = SystemUtc() - static_cast<std::int64_t>(turned * 1000);
    byHand = true;
  }
  turned = turned + seconds;
}

void Time::SetUtc(std::int64_t milliseconds) {
  Turn(0);
  utcAtStart = milliseconds - static_cast<std::int64_t>(turned * 1000);
}

void Time::Release() { byHand = false; }
