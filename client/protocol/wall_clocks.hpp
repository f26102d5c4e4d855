#pragma once
#include <cstdint>

// The UTC offset of a place from a week ago on, and its next change. Times are seconds since 1970, days are
// counted from 1970.
struct WallClocks {
  int ahead = 0;            // UTC offset in seconds until `change`
  std::int64_t change = 0;  // time of the next change; 0 if unknown
  int aheadLater = 0;       // UTC offset in seconds from `change` on

  static WallClocks Here(std::int64_t now);  // this machine's offset

  std::int64_t ToLocal(std::int64_t moment) const;    // local time, as if it were UTC
  std::int64_t LocalToUtc(std::int64_t shown) const;  // inverse of ToLocal; for a skipped hour, `change`
  int Day(std::int64_t moment) const;
  std::int64_t Midnight(std::int64_t moment,
                        int daysLater = 0) const;  // start of the day, plus `daysLater`

  static constexpr int kDay = 24 * 60 * 60;
  bool operator==(const WallClocks&) const = default;
};
