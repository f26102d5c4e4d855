#include "engine/sound/heard_clock.hpp"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kSteady = 64;  // blocks over which jitter averages out

}  // namespace

void HeardClock::AddBlock(double now, double start, double length) {
  const double running = heard + now - anchor, behind = start - running;
  // Resynchronises after a dropout.
  heard = std::abs(behind) > 4 * length ? start : running + behind / kSteady;
  anchor = now;
  latest = start + 2 * length;  // the next block may be late
}

double HeardClock::At(double now) { return last = std::max(last, std::min(heard + now - anchor, latest)); }
