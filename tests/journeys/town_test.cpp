#include "tests/client/world/town.hpp"
#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "server/game_server.hpp"
#include "tools/journey/journeys.hpp"

TEST(TownJourney, AStrangerSitsDownAndChangesClothes) {
  const std::string home = "build/home/town_journey";
  std::filesystem::remove_all(home);
  GameServer server({.tables = "build/content/server/tables"});
  const char* pictures = std::getenv("JOURNEY");
  Application::Start({.package = "build/content/package.zip", .home = home, .draws = pictures != nullptr});
  Player player(pictures ? pictures : "");
  player.WaitFor("LoginWindow");
  ClientConfigs::Instance().server_ips = {"127.0.0.1"};
  ClientConfigs::Instance().server_ports = {server.Port()};
  player.Tap("LoginWindow/Board/Guest");
  MakeAnAvatar(player);
  WalkAboutTown(player);
  Application::Stop();
  std::filesystem::remove_all(home);
}
