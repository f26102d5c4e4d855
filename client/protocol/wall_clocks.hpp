#pragma once
#include <cstdint>

// How far the clocks on the walls of one place are ahead of UTC, from a week ago on, and when that changes.
// Moments are seconds since 1970; days are counted from then on, too.
struct WallClocks {
  int ahead = 0;            // seconds, until
  std::int64_t change = 0;  // this moment; 0 when none is known
  int aheadLater = 0;       // and from then on

  static WallClocks Here(std::int64_t now);  // of this machine

  std::int64_t Shown(std::int64_t moment) const;    // what they show, as if it were UTC
  std::int64_t MomentOf(std::int64_t shown) const;  // a time that they leave out is the moment of the change
  int Day(std::int64_t moment) const;
  std::int64_t Midnight(std::int64_t moment,
                        int daysLater = 0) const;  // when its day began, or a later one does

  static constexpr int kDay = 24 * 60 * 60;
  bool operator==(const WallClocks&) const = default;
};
