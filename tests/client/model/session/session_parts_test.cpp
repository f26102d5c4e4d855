/*
 * Tests two parts of a session: reading the server list from its text into the shared client
 * configs, and the watch that reports how long someone has played. Both tests clear the singletons
 * at their end.
 */
#include <gtest/gtest.h>

#include "client/config/client_configs.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/session/play_time_watch.hpp"
#include "client/model/session/server_list.hpp"
#include "tests/client/client_settings.hpp"
#include "tests/errors.hpp"

TEST(ServerList, ReadsTheServersAndTheirStatus) {
  ExpectErrors("SetServerList fail");
  FillClientSettings();
  auto& servers = ClientConfigs::Instance().serverList;
  auto entry = [](int id, int status) {
    return Format(R"({"serverid":{0},"serverstatus":{1},"isnew":true,"servername":"Old Town"})", id, status);
  };
  auto list = [](const std::string& entries) { return R"({ "servercnt": 1, "list": [)" + entries + "]}"; };
  auto statuses = [&] {
    std::vector<int> found;
    for (auto& [id, server] : servers) found.push_back(server->serverStatus);
    return found;
  };

  // Server 1 is in {1, 7} and keeps its 2. Server 2 is not, so its 1 becomes 0, while 99 outlasts
  // the same absence.
  ReadServerList(list(entry(1, 2) + ",\r\n" + entry(2, 1) + "," + entry(3, 99)), {1, 7});
  EXPECT_EQ(statuses(), (std::vector{2, 0, 99})) << "2 is not up, 3 is closed for good";
  EXPECT_EQ(servers.at(1)->serverName, "OldTown");

  // The repeated number 1 throws, but the first entry is already in.
  EXPECT_THROW(ReadServerList(list(entry(1, 1) + "," + entry(1, 2)), {1}), std::runtime_error);
  EXPECT_EQ(statuses(), std::vector{1}) << "what was read before stays";
  EXPECT_THROW(ReadServerList(list(R"({"serverid":"x"})"), {}), std::runtime_error);
  // Text without a list empties the servers and does not throw.
  ReadServerList("no list", {});
  EXPECT_TRUE(servers.empty());
  Singletons::Clear();
}

TEST(PlayTimeWatch, WarnsEveryHalfHourFromThreeHoursAndThenEnds) {
  Time::Turn(0);
  std::vector<int> told;
  bool ended = false;
  PlayTimeWatch watch;
  // From 10000 s, 90 steps of 100 s lead to 19000. Warnings come at 10800 and each 1800 s after
  // it; 18000 is not told, so the watch has ended by then.
  watch.Start(10000, Time::Real(), {}, [&](int played) { told.push_back(played); }, [&] { ended = true; });
  Time::Turn(0.01);  // simulates frames that come slightly late
  for (int i = 0; i < 90; ++i) {
    Time::Turn(100);
    TimerManager::Instance().Update();
  }
  EXPECT_EQ(told, (std::vector{10800, 12600, 14400, 16200}));
  EXPECT_TRUE(ended);
  Singletons::Clear();
  Time::UseSystemClock();
}
