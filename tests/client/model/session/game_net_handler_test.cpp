/*
 * Drives GameNetHandler through signing in against a GameServer of its own, from the login key
 * over the list of tables to the creation of a role. BecomesTrue moves frames, network and timers
 * forward, so the client makes progress while a test waits. Opened windows are noted in a script
 * variable, through which the tests see what the player would be shown. Faulty, missing or delayed
 * answers are set up on the server before the client signs in.
 */
#include "client/model/session/game_net_handler.hpp"

#include <gtest/gtest.h>

#include "client/config/client_configs.hpp"
#include "client/config/data_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/session/answer_watch.hpp"
#include "client/net/client.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/objects/world.hpp"
#include "server/core/game_server.hpp"
#include "tests/client/game_scripts.hpp"
#include "tests/errors.hpp"
#include "tools/tables/table_text.hpp"

namespace {

using namespace Qm;

// Runs the client with its scripts and its own server; windows are only recorded, not opened.
class GameNetHandlerTest : public testing::Test {
 protected:
  void SetUp() override {
    // The process number in the path keeps test processes that run at the same time out of each
    // other's files.
    Device::persistentPath =
        (std::filesystem::temp_directory_path() / Format("session_{0}", getpid())).string();
    Script::Run(
        "windows = '' function Qm.UIManager.OpenWindow(name) windows = windows .. name .. ' ' return true "
        "end",
        "test");
    handler = &GameNetHandler::Instance();
    // Registers a guest as soon as the login key has arrived, in place of the login window.
    Script::Run(
        "Ears():Listen('CS_PacketLoginKeyRes', function() GameNetHandler.Instance:LoginAutoRegisterReq() "
        "end)",
        "test");
    ClientConfigs::Instance().server_ips = {"127.0.0.1"};
    ClientConfigs::Instance().server_ports = {server->Port()};
  }
  void TearDown() override {
    Singletons::Clear();
    World::Clear();
    std::filesystem::remove_all(Device::persistentPath);
  }

  // Polls for up to 5000 rounds of at least one millisecond, so about five seconds or more. The
  // test may run many times and once again after the loop, so it must not change anything that
  // matters.
  template <class F>
  static bool BecomesTrue(F test) {
    for (int i = 0; i < 5000 && !test(); ++i) {
      World::Frame(0.001);
      Client::Instance().Update(0.001f);
      TimerManager::Instance().Update();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return test();
  }
  static std::string OpenedWindows() { return Script::Global("windows").To<std::string>(); }
  static bool DoesWindowOpen(const std::string& name) {
    return BecomesTrue([&] { return OpenedWindows().find(name) != std::string::npos; });
  }

  void AskToEnterAsGuest() {
    // Resets the clock so that a value above 1'000'000'000 can only come from this connection.
    // Without it, a second sign-in within one test would pass at once on the old time.
    Client::Instance().SetServerTime(0);
    Script::Run("Connection.Open(function() end)", "test");
    ASSERT_TRUE(BecomesTrue([&] { return Client::Instance().ServerTime() > 1'000'000'000; })) << "signed in";
    handler->GsListReq();
    ASSERT_TRUE(BecomesTrue([&] { return !ClientConfigs::Instance().serverList.empty(); }));
    // Forgets the windows opened so far, so that later checks see just those that follow the
    // request to enter.
    Script::Run("windows = ''", "test");
    handler->EnterGameReq(1);
  }
  void EnterAsGuest() {
    AskToEnterAsGuest();
    ASSERT_TRUE(DoesWindowOpen("CreateRoleWindow")) << OpenedWindows();
  }

  GameScripts scripts;
  // Members are destroyed in reverse order, so the server ends before the scripts declared above
  // it.
  std::unique_ptr<GameServer> server = std::make_unique<GameServer>();
  GameNetHandler* handler = nullptr;
};

TEST_F(GameNetHandlerTest, LeadsANewPlayerToTheAvatarMaker) {
  server->SetTable(13, "scene.bytes", "");
  server->SetTable(12, "dancesong.bytes", "");
  server->Do([&] {  // delays every second answer to change the order
    // The flag flips with each answer: the first waits 0.03 seconds, the second goes out at once
    // and overtakes it, the third waits again.
    server->between = [late = false](Session& session, const std::string& body) mutable {
      // The delayed call keeps its own copy of the body and a weak pointer, because the session
      // may be gone by the time it runs.
      if (late = !late; late)
        session.server.After(0.03, [to = session.weak_from_this(), body] {
          if (auto there = to.lock()) there->SendBody(body);
        });
      else
        session.SendBody(body);
    };
  });
  EnterAsGuest();
  EXPECT_TRUE(handler->createRole);
  EXPECT_TRUE(std::filesystem::exists(Device::persistentPath + "/serverfiles/scene.bytes"));
  // One request for each of the two tables, despite the changed order.
  EXPECT_EQ(server->Received<CS_PacketBinFileReq>().size(), 2u);
}

TEST_F(GameNetHandlerTest, AnAddressWithoutAPortFailsToConnect) {
  ClientConfigs::Instance().server_ports.clear();
  Script::Run("Connection.Open(function() outcome = 'nobody' end)", "test");
  EXPECT_TRUE(BecomesTrue([] { return Script::Global("outcome").To<std::string>() == "nobody"; }));
}

// The new key has nine bytes, one more than allowed. Entering can only succeed afterwards if both
// sides go on with the old key.
TEST_F(GameNetHandlerTest, KeepsTheOldKeyWhenTheNewOneIsTooLong) {
  ExpectErrors("more than eight bytes");
  server->Replace<CS_PacketLoginKeyReq>([](Session& session, const auto&) {
    session.Send<CS_PacketLoginKeyRes>([](auto& answer) { answer.key = {1, 2, 3, 4, 5, 6, 7, 8, 9}; });
  });
  EnterAsGuest();
}

TEST_F(GameNetHandlerTest, ReportsAnInvalidListOfTables) {
  ExpectErrors("differ in length");
  server->Replace<CS_PacketBinFileVerReq>([](Session& session, const auto&) {
    // One list gets an entry and the others stay empty, so they do not match.
    session.Send<CS_PacketBinFileVerRes>([](auto& answer) { answer.configtype = {13}; });
  });
  AskToEnterAsGuest();
  EXPECT_TRUE(DoesWindowOpen("MessageBoxWindow2")) << OpenedWindows();
  // The flag must be cleared, or the client would still count as entering.
  EXPECT_FALSE(handler->isEntering);
}

TEST_F(GameNetHandlerTest, DoesNotWaitForEverForTheListOfTables) {
  ExpectErrors("fallen silent on the way");
  server->Replace<CS_PacketBinFileVerReq>([](Session&, const auto&) {});
  AskToEnterAsGuest();
  ASSERT_TRUE(DoesWindowOpen("EffectWindow"));
  // Passes the whole waiting time in frames of one simulated second, so the test need not wait for
  // it in real time.
  for (int second = 0; second < AnswerWatch::kPatience; ++second) World::Frame(1);
  EXPECT_TRUE(DoesWindowOpen("MessageBoxWindow2")) << OpenedWindows();
}

// A changed table row reaches running clients through the server.
TEST_F(GameNetHandlerTest, ChangedTablesReachRunningClients) {
  const std::string folder = Device::persistentPath + "/tables";
  auto write = [&](const std::string& name) {
    auto table = TableText::Read("table Qm.GuildRight by duty\nduty  name\n1  " + name, "guildright.table");
    Files::Write(folder + "/guildright.bytes", table.Encode());
  };
  auto shows = [](const std::string& name) {
    auto& duties = *DataManager::Instance()._guildRightDatas;
    // The count is checked first, so row 1 is read only when the table has its one row.
    return BecomesTrue([&] { return duties.Count() == 1 && duties[1]->name == name; });
  };
  write("Drummer");
  server = std::make_unique<GameServer>(ServerOptions{.tables = folder});
  // The replacement server has a port of its own, and the client still holds the one from SetUp.
  ClientConfigs::Instance().server_ports = {server->Port()};
  EnterAsGuest();
  EXPECT_TRUE(shows("Drummer"));
  // Neither side is restarted: the running server has to notice the new file and pass it on.
  write("Lead Drummer");
  EXPECT_TRUE(shows("Lead Drummer"));
}

// After a lost line the player is offered a reconnection; after a kick the password must be gone,
// so that the client cannot simply sign in again with it.
TEST_F(GameNetHandlerTest, ReportsADisconnectAndForgetsThePasswordAfterAKick) {
  EnterAsGuest();
  EXPECT_FALSE(handler->passwd.empty());
  server->CutLines();
  ASSERT_TRUE(BecomesTrue([&] { return !Client::Instance().tcpClient->IsConnected(); }));
  EXPECT_FALSE(handler->CheckIsConnect());
  EXPECT_TRUE(DoesWindowOpen("ReconnectServerWindow"));

  EnterAsGuest();
  server->Do([&] { server->Kick(*server->Players().at(0)); });
  EXPECT_TRUE(DoesWindowOpen("MessageBoxWindow2")) << "the last word of a line that ends is still heard";
  EXPECT_TRUE(handler->passwd.empty());
}

}  // namespace
