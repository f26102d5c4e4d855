#include "client/protocol/wall_clocks.hpp"

#include <algorithm>
#include <ctime>

static int UtcOffsetAt(std::time_t moment) {
  std::tm shown{};
  localtime_r(&moment, &shown);
  return static_cast<int>(shown.tm_gmtoff);
}

WallClocks WallClocks::Here(std::int64_t now) {
  constexpr int kWeek = 7 * kDay, kStep = 4 * kWeek, kSteps = 13;  // a year; no step has two changes
  std::int64_t before = now - kWeek;
  const int ahead = UtcOffsetAt(before);
  for (int step = 0; step < kSteps; ++step, before += kStep) {
    std::int64_t after = before + kStep;
    const int aheadLater = UtcOffsetAt(after);
    if (aheadLater == ahead) continue;
    while (after - before > 1) {
      const std::int64_t middle = before + (after - before) / 2;
      (UtcOffsetAt(middle) == ahead ? before : after) = middle;
    }
    return {ahead, after, aheadLater};
  }
  return {ahead};
}

std::int64_t WallClocks::ToLocal(std::int64_t moment) const {
  return moment + (change && moment >= change ? aheadLater : ahead);
}

std::int64_t WallClocks::LocalToUtc(std::int64_t shown) const {
  const std::int64_t moment = shown - ahead;
  return change && moment >= change ? std::max(shown - aheadLater, change) : moment;
}

int WallClocks::Day(std::int64_t moment) const { return static_cast<int>(ToLocal(moment) / kDay); }

std::int64_t WallClocks::Midnight(std::int64_t moment, int daysLater) const {
  return LocalToUtc((std::int64_t{Day(moment)} + daysLater) * kDay);
}
