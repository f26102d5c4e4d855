#include "client/protocol/wall_clocks.hpp"

#include <gtest/gtest.h>

#include "tests/time_zone_override.hpp"

// The clock data sent at sign-in must hold for weeks, also across DST changes.
TEST(WallClocks, MatchTheSystemsMidnights) {
  constexpr std::int64_t kMarch = 1'772'400'000, kOctober = 1'790'800'000;  // UTC seconds, in 2026
  constexpr int kWeeks = 6 * 7;
  for (auto* zone : {"UTC0", "CET-1CEST,M3.5.0,M10.5.0/3", "<+0545>-5:45", "PST8PDT,M3.2.0,M11.1.0",
                     "<-04>4<-03>,M9.1.6/24,M4.1.6/24"}) {  // the last time zone skips a midnight
    TimeZoneOverride there(zone);
    for (auto now : {kMarch, kOctober}) {
      const auto clocks = WallClocks::Here(now);
      for (int day = 0; day < kWeeks; ++day) {
        const std::time_t midnight = clocks.Midnight(now, day);
        std::tm date{}, before{};
        localtime_r(&midnight, &date);
        const std::time_t last = midnight - 1;
        localtime_r(&last, &before);
        EXPECT_NE(date.tm_mday, before.tm_mday) << zone << " " << now << " " << day;
        EXPECT_EQ(clocks.Day(midnight), clocks.Day(now) + day) << zone;
      }
    }
  }
}
