/*
 * Finds the sign for a day of the year. Signs are given by month and day, converted to day numbers
 * when constructed, and kept in a map by their first day.
 */
#include "client/model/shop/constellation_manager.hpp"

#include "engine/base/calendar.hpp"

RECORD(ConstellationInfo);
CONSTRUCTOR(ConstellationInfo, std::string, int, int, int, int);
FIELDS(ConstellationInfo, Name, Begin, End);
CLASS(ConstellationManager, LuaObjectBase);

namespace {

// The number depends on the current year: March 1 is day 60, but 61 in a leap year.
int DayOfThisYear(int month, int day) {
  constexpr int kNoon = 12;  // avoids date shifts by daylight saving
  const int year = Date::Local(Time::Utc()).year;
  return Date::Local(Date{year, month, day, kNoon}.LocalToUtc()).dayOfYear;
}

}  // namespace

ConstellationInfo::ConstellationInfo(std::string name, int beginMonth, int beginDay, int endMonth, int endDay)
    : Name(std::move(name)),
      Begin(DayOfThisYear(beginMonth, beginDay)),
      End(DayOfThisYear(endMonth, endDay)) {}

void ConstellationManager::AddContellation(std::shared_ptr<ConstellationInfo> sign) {
  SCRIPTED(ConstellationManager, AddContellation, sign);
  if (!mConstellations.emplace(sign->Begin, sign).second)
    throw std::runtime_error(Format("two signs begin on day {0}", sign->Begin));
}

std::string ConstellationManager::GetConstellation(int dayOfYear) {
  SCRIPTED(ConstellationManager, GetConstellation, dayOfYear);
  // Goes from the latest first day to the earliest, so where signs overlap, the one that begins
  // later wins.
  for (auto each = mConstellations.rbegin(); each != mConstellations.rend(); ++each) {
    auto& sign = *each->second;
    const bool hasBegun = dayOfYear >= sign.Begin, lasts = dayOfYear <= sign.End;
    // A sign from December 22 to January 19 has Begin 356 and End 19 in a common year. Day 5
    // matches by its end and day 360 by its beginning, while day 200 matches neither.
    if (sign.Begin <= sign.End ? hasBegun && lasts : hasBegun || lasts) return sign.Name;
  }
  return {};
}

int ConstellationManager::Today() {
  SCRIPTED(ConstellationManager, Today);
  return Date::Local(Time::Utc()).dayOfYear;
}
