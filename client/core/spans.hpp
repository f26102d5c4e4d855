#pragma once
#include <initializer_list>
#include <string>
#include <utility>

// How long something lasts, or how long ago it was, as the game's texts say it.
namespace Spans {

constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;  // seconds

struct Unit {
  int seconds, text;
};

// How many whole ones of the first unit that fits, else of the last; and that unit's text.
std::pair<int, int> InOneUnit(int seconds, std::initializer_list<Unit> largestFirst);

// What stands behind so many days: "1 day", "30 days".
std::string UnitOfDays(std::int64_t days);

// Days and hours, hours and minutes, or the minute that has begun, each in its text.
std::string InTwoUnits(std::int64_t seconds, int daysText, int hoursText, int minutesText);

}  // namespace Spans
