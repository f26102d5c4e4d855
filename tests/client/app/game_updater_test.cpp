/*
 * Enters the lobby with a local server that offers three adverts, two of them unusable, and checks
 * which pictures end up on disk and which versions in the settings.
 */
#include "client/app/game_updater.hpp"

#include "client/config/client_configs.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "tests/client/client_settings.hpp"
#include "tests/client/resources/installation.hpp"
#include "tests/errors.hpp"

TEST(GameUpdater, DownloadsAdvertsWhenEnteringTheLobby) {
  ExpectErrors("GetChargeIcon fail");
  Installation game;
  FillClientSettings();
  game.server.Answers("/adverts/list.txt", [](auto&) {
    // The usable entry comes last, so its arrival shows that neither the name with ../ nor the
    // failed download stops the rest.
    return HttpServer::Answer{R"([{"index": 1, "date": "5", "image": "../list.txt"},
                                  {"index": 3, "date": "5", "image": "gone.png"},
                                  {"index": 2, "date": "5", "image": "hats.png"}])"};
  });
  game.server.Answers("/adverts/hats.png", [](auto&) { return HttpServer::Answer{"a picture of hats"}; });
  // An older copy is on disk beforehand, to show that a failed download leaves it as it was.
  Files::Write(Device::persistentPath + "/photos/gone.png", "last week's picture");
  ClientConfigs::Instance().chargeAdUrl = game.server.Url() + "adverts/list.txt";
  (new Node("GameUpdater"))->Add<GameUpdater>();
  World::Frame(0);

  GameNetHandler::Instance().EnterToLobby(false);
  EXPECT_TRUE(Installation::Until([] { return Settings::Has("CHARGE_AD_VERSION2"); }));
  EXPECT_EQ(Files::Read(Device::persistentPath + "/photos/hats.png"), "a picture of hats");
  EXPECT_EQ(Files::Read(Device::persistentPath + "/photos/gone.png"), "last week's picture");
  EXPECT_FALSE(Settings::Has("CHARGE_AD_VERSION1")) << "a name that leads elsewhere";
}
