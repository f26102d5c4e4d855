#pragma once
#include <gtest/gtest.h>

#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "client/core/lua_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "server/http/update_service.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tools/journey/player.hpp"

// The whole game with its own server: Juno stands in the square, and the clock moves with the frames.
// PICTURES=folder keeps what Shot sees.
struct Playing : testing::Test, Player {
  Playing() : Player(Folder() ? Folder() : "") {
    ServeUpdates(updates, "build/content/server", server.Port());
    Application::Start({.package = "build/content/package.zip",
                        .home = Device::persistentPath,
                        .draws = Folder() != nullptr});
    Until("the scripts", [] { return LuaManager::Exists() && LuaManager::Instance().IsRunning(); });
    ClientConfigs::Instance().gateways = ClientConfigs::Instance().gateways2 = updates.Url() + "gateway.txt";
    server.Do([&] {
      std::string password;
      Session juno(server, nullptr);
      usersn = juno.usersn = server.accounts.Guest(Device::Id(), password);
      Server::Players::Make(juno, "Juno");
    });
    Tap("LoginWindow/Board/Guest");
    WaitFor("CommunityWindow");
    eachFrame = [this](double seconds) {
      Time::Turn(seconds);
      server.Do([] {});
    };
  }
  ~Playing() override { Application::Stop(); }

  void Open(const std::string& window, Args pars = {}) {
    ASSERT_TRUE(Qm::UIManager::OpenWindow(window, pars));
    Seconds(0.5);
  }

  GameServer server{{.tables = "build/content/server/tables"}};
  HttpServer updates;
  int usersn = 0;

 private:
  static const char* Folder() { return std::getenv("PICTURES"); }
};
