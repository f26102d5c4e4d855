#include "client/core/spans.hpp"

#include "client/core/helper.hpp"
#include "client/core/texts.hpp"

std::string Spans::OnClock(const std::string& text, std::int64_t seconds) {
  auto digits = [](std::int64_t number) { return Format("{0:00}", number); };
  const Clock clock(seconds);
  return Format(text, digits(clock.hours), digits(clock.minutes), digits(clock.seconds));
}

std::pair<int, int> Spans::InOneUnit(int seconds, std::initializer_list<Unit> largestFirst) {
  auto unit = std::ranges::find_if(largestFirst, [=](auto& each) { return seconds >= each.seconds; });
  if (unit == largestFirst.end()) --unit;
  return {std::max(seconds, 0) / unit->seconds, unit->text};
}

std::string Spans::UnitOfDays(std::int64_t days) {
  return days == 1 ? Helper::GetLanguage("one_day") : Helper::GetLanguage(Texts::kDays);
}

std::string Spans::InTwoUnits(std::int64_t seconds, int daysText, int hoursText, int minutesText) {
  if (seconds >= kDay) return Format(Helper::GetLanguage(daysText), seconds / kDay, seconds % kDay / kHour);
  if (seconds >= kHour)
    return Format(Helper::GetLanguage(hoursText), seconds / kHour, seconds % kHour / kMinute);
  return Format(Helper::GetLanguage(minutesText), std::max<std::int64_t>(seconds, 0) / kMinute + 1);
}
