#pragma once
#include <cstdint>
#include <ctime>

// When the day of that time began on this machine, or a later one will. Both are seconds since 1970.
inline std::int64_t LocalMidnight(std::time_t time, int daysLater = 0) {
  std::tm date{};
  localtime_r(&time, &date);
  date.tm_hour = date.tm_min = date.tm_sec = 0;
  date.tm_mday += daysLater;
  date.tm_isdst = -1;
  return std::mktime(&date);
}
