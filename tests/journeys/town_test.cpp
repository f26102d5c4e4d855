#include "tests/client/world/town.hpp"
#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/core/game_server.hpp"
#include "server/http/update_service.hpp"
#include "tools/journey/journeys.hpp"

TEST(TownJourney, AStrangerSitsDownAndChangesClothes) {
  const std::string home = "build/home/town_journey";
  std::filesystem::remove_all(home);
  GameServer server({.tables = "build/content/server/tables"});
  HttpServer updates;
  ServeUpdates(updates, "build/content/server", server.Port());
  const char* pictures = std::getenv("JOURNEY");
  Application::Start({.package = "build/content/package.zip", .home = home, .draws = pictures != nullptr});
  Player player(pictures ? pictures : "");
  player.Until("the scripts", [] { return LuaManager::Exists() && LuaManager::Instance().IsRunning(); });
  ClientConfigs::Instance().gateways = ClientConfigs::Instance().gateways2 = updates.Url() + "gateway.txt";
  player.WaitFor("LoginWindow");
  player.Tap("LoginWindow/Board/Guest");
  MakeAnAvatar(player);
  WalkAboutTown(player);

  const auto looks = server.Received<Qm::CS_PacketUserlistReq>().size();
  server.CutLines();
  player.Until("the way back into town",
               [&] { return server.Received<Qm::CS_PacketUserlistReq>().size() > looks; });
  player.Seconds(1);
  player.Shot("line_is_back");

  server.Do([&] { server.Kick(*server.Players().front()); });
  player.Tap("MessageBoxWindow2/Mask/Background/OKOne");
  player.WaitFor("LoginWindow");
  player.Shot("back_at_the_sign_in");
  player.Tap("LoginWindow/Board/Guest");
  player.Until("the town", [&] { return !player.Sees("LoginWindow") && player.Sees("CommunityWindow"); });
  player.Seconds(2);
  player.Shot("back_in_town");
  Application::Stop();
  std::filesystem::remove_all(home);
}
