#include "engine/base/calendar.hpp"

#include <ctime>

#include "engine/base/text.hpp"

namespace {

Date From(const std::tm& t) {
  return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec, t.tm_yday + 1};
}

std::time_t WholeSeconds(std::int64_t utc) { return utc >= 0 ? utc / 1000 : (utc - 999) / 1000; }

}  // namespace

Date Date::Local(std::int64_t utc) {
  std::time_t seconds = WholeSeconds(utc);
  std::tm t;
  localtime_r(&seconds, &t);
  return From(t);
}

Date Date::Utc(std::int64_t utc) {
  std::time_t seconds = WholeSeconds(utc);
  std::tm t;
  gmtime_r(&seconds, &t);
  return From(t);
}

std::int64_t Date::LocalToUtc() const {
  std::tm t{};
  t.tm_year = year - 1900;
  t.tm_mon = month - 1;
  t.tm_mday = day;
  t.tm_hour = hour;
  t.tm_min = minute;
  t.tm_sec = second;
  t.tm_isdst = -1;
  return static_cast<std::int64_t>(std::mktime(&t)) * 1000;
}

std::string Date::Text(std::string_view pattern) const {
  std::string text;
  for (std::size_t i = 0; i < pattern.size();) {
    char letter = pattern[i];
    std::size_t length = std::min(pattern.find_first_not_of(letter, i), pattern.size()) - i;
    int value = letter == 'y'   ? (length <= 2 ? year % 100 : year)
                : letter == 'M' ? month
                : letter == 'd' ? day
                : letter == 'H' ? hour
                : letter == 'm' ? minute
                : letter == 's' ? second
                                : -1;
    text += value < 0 ? std::string(pattern.substr(i, length))
                      : Format("{0:D" + std::to_string(length) + "}", value);
    i += length;
  }
  return text;
}
