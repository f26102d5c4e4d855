/*
 * Turns numbers of seconds into texts for display. Spans has the arithmetic and the formats that
 * callers choose; TimeLeft builds on it with two fixed styles, exact for time to keep something
 * and rounded up for time to wait. The texts come from the language tables through Helper.
 */
#include "client/core/spans.hpp"

#include "client/core/helper.hpp"
#include "client/core/texts.hpp"

CLASS(TimeLeft, Object);

std::string Spans::FormatClock(const std::string& text, std::int64_t seconds) {
  auto digits = [](std::int64_t number) { return Format("{0:00}", number); };
  const Clock clock(seconds);
  return Format(text, digits(clock.hours), digits(clock.minutes), digits(clock.seconds));
}

std::pair<int, int> Spans::CountInLargestUnit(int seconds, std::initializer_list<Unit> largestFirst) {
  // Takes the first unit that fits, so the list must run from largest to smallest and must not be
  // empty.
  auto unit = std::ranges::find_if(largestFirst, [=](auto& each) { return seconds >= each.seconds; });
  // Below the smallest unit, that unit is used with a count of 0; negative times also count as 0.
  if (unit == largestFirst.end()) --unit;
  return {std::max(seconds, 0) / unit->seconds, unit->text};
}

std::int64_t Spans::RoundUpToUnit(std::int64_t seconds) {
  // Rounds in steps, each working on the result of the last: 3601 becomes 3660, then 7200. 3590
  // becomes 3600, which does not exceed an hour and stays.
  for (const int unit : {kMinute, kHour, kDay})
    if (seconds > unit || unit == kMinute) seconds = (seconds + unit - 1) / unit * unit;
  return seconds;
}

std::string Spans::DayOrDays(std::int64_t days) {
  return days == 1 ? Helper::GetLanguage("one_day") : Helper::GetLanguage(Texts::kDays);
}

std::string Spans::FormatInTwoUnits(std::int64_t seconds, int daysText, int hoursText, int minutesText) {
  // 90000 seconds give 1 day and 1 hour; the remaining minutes are dropped.
  if (seconds >= kDay) return Format(Helper::GetLanguage(daysText), seconds / kDay, seconds % kDay / kHour);
  if (seconds >= kHour)
    return Format(Helper::GetLanguage(hoursText), seconds / kHour, seconds % kHour / kMinute);
  // Counts the minute that has begun, so 0 to 59 seconds give 1 and 3599 give 60.
  return Format(Helper::GetLanguage(minutesText), std::max<std::int64_t>(seconds, 0) / kMinute + 1);
}

namespace {
constexpr std::pair<int, const char*> kUnits[] = {
    {Spans::kDay, "time_days"}, {Spans::kHour, "time_hours"}, {Spans::kMinute, "time_minutes"}};

std::string FormatInLargestUnit(std::int64_t seconds) {
  for (auto& [unit, text] : kUnits)
    if (seconds >= unit) return Format(Helper::GetLanguage(text), seconds / unit);
  // Less than a minute is shown as one minute. The call ends at once, as a full minute matches the
  // last unit.
  return FormatInLargestUnit(Spans::kMinute);
}
}  // namespace

std::string TimeLeft::ToKeep(std::int64_t seconds) {
  SCRIPTED_STATIC(TimeLeft, ToKeep, seconds);
  constexpr int kNobodyCountsHours = 100 * Spans::kDay;
  const std::int64_t beyondDays = seconds % Spans::kDay;
  // Adds hours only from one day up to 100 days, and only if a full hour remains: 90000 seconds
  // give days and hours, 88200 just days.
  if (seconds < Spans::kDay || beyondDays < Spans::kHour || seconds >= kNobodyCountsHours)
    return FormatInLargestUnit(seconds);
  return FormatInLargestUnit(seconds) + ' ' + FormatInLargestUnit(beyondDays);
}

std::string TimeLeft::ToWait(std::int64_t seconds) {
  SCRIPTED_STATIC(TimeLeft, ToWait, seconds);
  // Rounding up keeps the promised wait from being too short: 61 seconds become 120 and show as
  // two minutes.
  return FormatInLargestUnit(Spans::RoundUpToUnit(seconds));
}
