#include "server/core/days.hpp"

#include <ctime>

namespace Server {

int DayOf(int time) {
  const std::time_t moment = time;
  std::tm local{};
  localtime_r(&moment, &local);
  return static_cast<int>((moment + local.tm_gmtoff) / kDay);
}

int Midnight(int daysLater) {
  const std::time_t now = Now();
  std::tm date{};
  localtime_r(&now, &date);
  date.tm_hour = date.tm_min = date.tm_sec = 0;
  date.tm_mday += daysLater;
  date.tm_isdst = -1;
  return static_cast<int>(std::mktime(&date));
}

}  // namespace Server
