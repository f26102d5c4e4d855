#include "server/core/days.hpp"

#include "client/protocol/midnight.hpp"

namespace Server {

int DayOf(int time) {
  const std::time_t moment = time;
  std::tm local{};
  localtime_r(&moment, &local);
  return static_cast<int>((moment + local.tm_gmtoff) / kDay);
}

int Midnight(int daysLater) { return static_cast<int>(LocalMidnight(Now(), daysLater)); }

}  // namespace Server
