#include <gtest/gtest.h>

#include "client/config/client_configs.hpp"
#include "client/core/lua_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "engine/device/device.hpp"
#include "engine/device/settings.hpp"
#include "engine/templates/template.hpp"
#include "server/game_server.hpp"
#include "tests/client/game_scripts.hpp"
#include "tests/journeys/player.hpp"

namespace {

constexpr const char* kContent = "build/content/assets";

// The built content, its real windows, and a server in the same process.
class SignInJourney : public testing::Test, protected Player {
 protected:
  void SetUp() override {
    ASSERT_TRUE(std::filesystem::exists(kContent)) << "./check builds the content first";
    home = (std::filesystem::temp_directory_path() / Format("sign_in_journey_{0}", getpid())).string();
    std::filesystem::remove_all(home);
    Device::persistentPath = home;
    Settings::Open(home + "/settings.json");
    Screen::Open(Screen::Kind::None, 960, 640);
    Assets::AddSource("journey", Assets::Folder(kContent));
    LuaManager::readInstalled = [](std::string path) { return Files::Read(Files::Join(kContent, path)); };
    for (const char* name : {"NormalUI", "TopUI"})
      Assets::Load<Template>("UI/Shared/interface.tmpl")->Instantiate()->name = name;
    scripts.emplace();
    StartServer(0);
    GameNetHandler::Instance();
    ClientConfigs::Instance().server_ips = {"127.0.0.1"};
    ClientConfigs::Instance().server_ports = {server->Port()};
    // The making of an avatar belongs to another journey.
    Script::Run(
        "local open = body(Qm.UIManager, 'OpenWindow') function Qm.UIManager.OpenWindow(name, pars) "
        "opened = name return name == 'CreateRoleWindow' or name == 'EffectWindow' or open(name, pars) end",
        "test");
    Qm::UIManager::OpenWindow("LoginWindow");
  }
  void TearDown() override {
    server = nullptr;
    Qm::UIManager::CloseAllWindow();
    Singletons::Clear();
    scripts.reset();
    World::Clear();
    Assets::RemoveSource("journey");
    LuaManager::readInstalled = nullptr;
    std::filesystem::remove_all(home);
  }
  void StartServer(int port) {
    server = std::make_unique<GameServer>(ServerOptions{
        .port = port, .accounts = home + "/accounts.json", .tables = "build/content/server/tables"});
  }
  static testing::AssertionResult MakesAnAvatar() {
    return Sees("the making of an avatar",
                [] { return Script::Global("opened").To<std::string>() == "CreateRoleWindow"; });
  }

  std::string home;
  std::optional<GameScripts> scripts;
  std::unique_ptr<GameServer> server;
};

TEST_F(SignInJourney, RegistersSignsOutAndInChoosesAServerAndGetsItsTables) {
  ASSERT_TRUE(Taps("LoginWindow", "Board/Register"));
  ASSERT_TRUE(Writes("RegisterAccountWindow", "Board/Account/Input", "mika.hale"));
  ASSERT_TRUE(Writes("RegisterAccountWindow", "Board/Password/Input", "jingle-jangle"));
  ASSERT_TRUE(Writes("RegisterAccountWindow", "Board/Again/Input", "jingle-jangle"));
  ASSERT_TRUE(Taps("RegisterAccountWindow", "Board/Create"));
  ASSERT_TRUE(Taps("FirstWindow", "TopRight/SignOut"));

  ASSERT_TRUE(SeesWindow("LoginWindow"));
  EXPECT_EQ(
      Qm::UIManager::GetWindow("LoginWindow")->GetChildComponent<InputField>("Board/Account/Input")->Value(),
      "mika.hale");
  ASSERT_TRUE(Writes("LoginWindow", "Board/Password/Input", "jingle-jangle"));
  ASSERT_TRUE(Taps("LoginWindow", "Board/SignIn"));

  ASSERT_TRUE(Taps("FirstWindow", "Server"));
  ASSERT_TRUE(Taps("ChooseServerWindow", "Board/Cards/Card"));
  ASSERT_TRUE(Taps("ChooseServerWindow", "Board/Enter"));
  ASSERT_TRUE(MakesAnAvatar());
  EXPECT_TRUE(std::filesystem::exists(home + "/serverfiles/scene.bytes"));
}

TEST_F(SignInJourney, LeadsAStrangerIntoTheGameWithOneTap) {
  ASSERT_TRUE(Taps("LoginWindow", "Board/Guest"));
  ASSERT_TRUE(MakesAnAvatar());
}

TEST_F(SignInJourney, ComesBackByItselfWhenTheServerDoes) {
  ASSERT_TRUE(Taps("LoginWindow", "Board/Guest"));
  ASSERT_TRUE(MakesAnAvatar());
  int port = server->Port();
  server = nullptr;
  ASSERT_TRUE(Sees("a lost line", [] { return !GameNetHandler::Instance().CheckIsConnect(); }));
  ASSERT_TRUE(SeesWindow("ReconnectServerWindow"));
  for (int i = 0; i < 100; ++i) Frame();
  StartServer(port);
  ASSERT_TRUE(Sees("the game again", [] {
    auto* window = Qm::UIManager::GetWindow("ReconnectServerWindow");
    return !window || !window->IsOpen();
  }));
  EXPECT_TRUE(Client::Instance().tcpClient->IsConnected());
}

}  // namespace
