/*
 * Computes local day numbers and midnights, and looks every 5 seconds whether the day has changed,
 * to raise NewDay for online players.
 */
#include "server/core/days.hpp"

#include <ctime>

#include "server/core/every.hpp"
#include "server/core/handlers.hpp"

namespace Server {

namespace {

struct Calendar {
  int day = 0;
};

void RaiseNewDay(GameServer& server) {
  if (!SetToToday(server.notes.Of<Calendar>().day)) return;
  for (Session* player : server.Players())
    if (!player->isInhabitant) player->After(0, [](Session& one) { Raise(one, NewDay{}); });
}

constexpr double kLooksEvery = 5;  // seconds
const Handlers kDays{OnServerStart([](GameServer& server) { Every(server, kLooksEvery, RaiseNewDay); })};

}  // namespace

int DayOf(int time) {
  const std::time_t moment = time;
  std::tm local{};
  localtime_r(&moment, &local);
  // Two hours east of UTC, 23:00 UTC on day 0 gives (82800 + 7200) / 86400 = 1.
  return static_cast<int>((moment + local.tm_gmtoff) / kDay);
}

int Midnight(int daysLater) {
  const std::time_t now = Now();
  std::tm date{};
  localtime_r(&now, &date);
  date.tm_hour = date.tm_min = date.tm_sec = 0;
  date.tm_mday += daysLater;
  // Lets mktime work out whether summer time holds at that midnight, as it may differ from now.
  date.tm_isdst = -1;
  return static_cast<int>(std::mktime(&date));
}

}  // namespace Server
