#pragma once
#include <initializer_list>

#include "engine/common.hpp"

// How long something lasts, or how long ago it was, as the game's texts say it. By a clock that has run ahead
// it may lie in the future, and is then new.
namespace Spans {

constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;  // seconds

// As a clock shows it; the hours go on beyond a day.
struct Clock {
  explicit Clock(std::int64_t span)
      : hours(span / kHour), minutes(span % kHour / kMinute), seconds(span % kMinute) {}
  std::int64_t hours, minutes, seconds;
};

// The same in a text that has a place for each: "Over in 00:09:59".
std::string OnClock(const std::string& text, std::int64_t seconds);

struct Unit {
  int seconds, text;
};

// To whole minutes, hours or days: 59 minutes and a half are an hour.
std::int64_t RoundedUp(std::int64_t seconds);

// How many whole ones of the first unit that fits, else of the last; and that unit's text.
std::pair<int, int> InOneUnit(int seconds, std::initializer_list<Unit> largestFirst);

// What stands behind so many days: "1 day", "30 days".
std::string UnitOfDays(std::int64_t days);

// Days and hours, hours and minutes, or the minute that has begun, each in its text.
std::string InTwoUnits(std::int64_t seconds, int daysText, int hoursText, int minutesText);

}  // namespace Spans

// A time to come promises nothing that does not hold, so what one still has is rounded down and a wait up;
// the last minute is one.
class TimeLeft : public Object {
 public:
  static std::string ToKeep(std::int64_t seconds);  // "6 d 23 h": no day seems lost at once; "23 h", "5 min"
  static std::string ToWait(std::int64_t seconds);  // "7 d", "23 h", "5 min"
};
