#pragma once
#include <initializer_list>

#include "engine/common.hpp"

// Durations and ages as texts. A clock that runs ahead may put an age in the future: it then counts as new.
namespace Spans {

constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;  // seconds

// Hours, minutes and seconds; hours may exceed 24.
struct Clock {
  explicit Clock(std::int64_t span)
      : hours(span / kHour), minutes(span % kHour / kMinute), seconds(span % kMinute) {}
  std::int64_t hours, minutes, seconds;
};

// Fills hours, minutes and seconds into `text`: "Over in 00:09:59".
std::string FormatClock(const std::string& text, std::int64_t seconds);

struct Unit {
  int seconds, text;
};

// Rounds up to whole minutes, hours or days: 59.5 minutes are an hour.
std::int64_t RoundUpToUnit(std::int64_t seconds);

// Returns the count in the first unit that fits, else in the last, and the unit's text.
std::pair<int, int> CountInLargestUnit(int seconds, std::initializer_list<Unit> largestFirst);

// The unit for a number of days: "day", "days".
std::string DayOrDays(std::int64_t days);

// Formats as days and hours, hours and minutes, or minutes begun, each with its own text.
std::string FormatInTwoUnits(std::int64_t seconds, int daysText, int hoursText, int minutesText);

}  // namespace Spans

// Remaining times, never too optimistic: rounds the life of an item down and a wait up. The minimum is one
// minute.
class TimeLeft : public Object {
 public:
  static std::string ToKeep(std::int64_t seconds);  // "6 d 23 h" just after the start of 7 days; "5 min"
  static std::string ToWait(std::int64_t seconds);  // "7 d", "23 h", "5 min"
};
