#include "engine/sound/heard_clock.hpp"

#include <algorithm>
#include <cmath>

void HeardClock::Block(double now, double start, double length) {
  double running = std::min(heard + now - anchor, made), behind = start - running;
  heard = std::abs(behind) > 4 * length ? start : running + behind / 16;  // after a stutter it begins anew
  anchor = now;
  made = start + length;
}

double HeardClock::At(double now) { return last = std::max(last, std::min(heard + now - anchor, made)); }
