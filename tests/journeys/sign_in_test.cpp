/*
 * Drives the client from the login window towards the avatar maker while the server refuses, stays
 * silent, slows down or disappears. The fixture sets the client up afresh for each test; tests act
 * through the player, whose frames also move the clock, and steer the server with calls such as
 * Do, Replace, Restore and CutLines. Results are read from the windows, from Lua globals filled by
 * replaced functions, and from the requests the server has received. A test that restarts the
 * server must read its port first, because the client keeps the one given to it in SetUp.
 */
#include <gtest/gtest.h>

#include "client/app/game_updater.hpp"
#include "client/config/client_configs.hpp"
#include "client/core/helper.hpp"
#include "client/core/lua_manager.hpp"
#include "client/login/server_state.hpp"
#include "client/login/start_window.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/session/answer_watch.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/floating_words.hpp"
#include "engine/device/device.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/input/input.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/template.hpp"
#include "server/core/results.hpp"
#include "server/player/bans.hpp"
#include "server/player/players.hpp"
#include "tests/client/game_scripts.hpp"
#include "tests/errors.hpp"
#include "tools/journey/double_tap.hpp"
#include "tools/journey/player.hpp"

namespace {

using namespace Qm;

// The path is relative, so the tests must run from the folder that contains build.
constexpr const char* kContent = "build/content/assets";

// The built content, its real windows, and a server in the same process.
class SignInJourney : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(std::filesystem::exists(kContent)) << "./check builds the content first";
    // The process number keeps simultaneous runs apart, and clearing the folder removes what an
    // earlier process with the same number may have left.
    home = (std::filesystem::temp_directory_path() / Format("sign_in_journey_{0}", getpid())).string();
    std::filesystem::remove_all(home);
    Device::persistentPath = home;
    Settings::Open(home + "/settings.json");
    // Without a folder for pictures nothing needs to be drawn, so no real screen is opened.
    Screen::Open(PicturesFolder().empty() ? Screen::Kind::None : Screen::Kind::Offscreen, 960, 640);
    Assets::AddSource("journey", Assets::Folder(kContent));
    // Both interface roots come from the same template and differ only in their names.
    for (const char* name : {"NormalUI", "TopUI"})
      Assets::Load<Template>("UI/Gallery/interface.tmpl")->Instantiate()->name = name;
    World::KeepAcrossScenes(new Node("GameUpdater"));
    World::Find("GameUpdater")->Add<GameUpdater>();
    scripts.emplace();
    // Port 0 lets the system pick a free port; the real number is asked from the server below.
    StartServer(0);
    // Game time moves only by the seconds a frame hands over here. Tests reset the server to
    // simulate an outage while frames go on, hence the null check.
    player.eachFrame = [this](double seconds) {
      Time::Turn(seconds);
      if (server) server->Do([] {});
    };
    GameNetHandler::Instance();
    ClientConfigs::Instance().server_ips = {"127.0.0.1"};
    ClientConfigs::Instance().server_ports = {server->Port()};
    // Keeps the avatar maker closed, as another journey tests it.
    Script::Run(
        "local open = body(Qm.UIManager, 'OpenWindow') function Qm.UIManager.OpenWindow(name, pars) "
        "opened = name return name == 'CreateRoleWindow' or name == 'EffectWindow' or open(name, pars) end",
        "test");
    Qm::UIManager::OpenWindow("LoginWindow");
  }
  // The server stops before the folder is deleted, because its database lies there. Windows close
  // while the scripts still exist.
  void TearDown() override {
    server = nullptr;
    Qm::UIManager::CloseAllWindow();
    Singletons::Clear();
    scripts.reset();
    World::Clear();
    Assets::RemoveSource("journey");
    std::filesystem::remove_all(home);
  }
  // The database stays in the home folder, so a server started later still knows the accounts
  // registered before. The new server is built before the assignment destroys the old one, so a
  // caller that reuses a port must first set the pointer to null.
  void StartServer(int port) {
    server = std::make_unique<GameServer>(ServerOptions{
        .port = port, .database = home + "/server.db", .tables = "build/content/server/tables"});
  }
  // The OpenWindow wrapper from SetUp notes every requested name in "opened" and returns true for
  // this window without opening it, so there is no window to wait for. The global holds the latest
  // name only; a window opened afterwards would replace it.
  void WaitForAvatarMaker() {
    player.Until("the making of an avatar",
                 [] { return Script::Global("opened").To<std::string>() == "CreateRoleWindow"; });
  }

  // Registers the account directly on the server, then signs in through the window. On return the
  // list of servers is filled, so callers may take its first entry, but no server has been entered
  // yet.
  void SignInByName() {
    server->Do([&] { server->accounts.Register("mika.hale", "jingle-jangle"); });
    player.Type("LoginWindow/Board/Account/Input", "mika.hale");
    player.Type("LoginWindow/Board/Password/Input", "jingle-jangle");
    player.Tap("LoginWindow/Board/SignIn");
    player.Until("the servers", [] { return !ClientConfigs::Instance().serverList.empty(); });
  }
  // The tests that call this never register the account, so the server refuses the name. Waiting
  // for the tip ensures that the real answer has arrived before a test replaces handlers or delays
  // messages.
  void EnterWrongPassword() {  // this attempt also connects to the server
    RecordTips();
    player.Type("LoginWindow/Board/Account/Input", "mika.hale");
    player.Type("LoginWindow/Board/Password/Input", "a guess");
    player.Tap("LoginWindow/Board/SignIn");
    WaitForTip("Name or password is wrong.");
  }
  // Redirects tips into a global instead of showing them. Calling it again also empties the
  // global, so that a tip from an earlier step cannot satisfy the next wait.
  static void RecordTips() { Script::Run("tip = '' function TopUI:ShowTip(text) tip = text end", "test"); }
  void WaitForTip(const std::string& tip) {
    player.Until(tip, [&] { return Script::Global("tip").To<std::string>() == tip; });
  }

  Player player{PicturesFolder()};
  std::string home;
  std::optional<GameScripts> scripts;
  // Null while a test plays an outage, so the port has to be read before the reset.
  std::unique_ptr<GameServer> server;
};

TEST_F(SignInJourney, ANewAccountChoosesAServerAndItsPasswordIsNotStored) {
  std::mutex writing;
  std::string log;
  // Client and server run in this process, so the collected log covers both. The lock allows lines
  // to arrive from several threads.
  auto before = SetLogSink([&](LogLevel, std::string_view line) {
    std::scoped_lock lock(writing);
    log += line;
  });
  // The sprite tells which button is highlighted: Guest on a fresh device, SignIn once an account
  // has been used there.
  auto look = [&](const char* button) { return player.WaitFor(button)->Need<Button>()->NormalSprite(); };
  EXPECT_EQ(look("LoginWindow/Board/Guest"), "button_sun");
  player.Tap("LoginWindow/Board/Register");
  player.Type("RegisterAccountWindow/Board/Account/Input", "mika.hale");
  player.Type("RegisterAccountWindow/Board/Password/Input", "jingle-jangle");
  player.Type("RegisterAccountWindow/Board/Again/Input", "jingle-jangle");
  player.Shot("register");
  player.Tap("RegisterAccountWindow/Board/Create");
  player.Tap("FirstWindow/TopRight/SignOut");

  EXPECT_EQ(player.Text("LoginWindow/Board/Account/Input"), "mika.hale");
  EXPECT_EQ(look("LoginWindow/Board/SignIn"), "button_sun");  // highlighted, as this device has an account
  EXPECT_EQ(look("LoginWindow/Board/Guest"), "button_plain");
  player.Type("LoginWindow/Board/Password/Input", "jingle-jangle");
  player.Shot("sign_in");
  // Both rectangles are measured against the same root, which makes them comparable although the
  // widgets have different parents.
  const auto boundsOf = [&](const std::string& child) {
    return player.WaitFor("LoginWindow/Board/Password/" + child)->Need<Widget>()->BoundsIn(nullptr);
  };
  EXPECT_FALSE(FreePlaces::DoOverlap(boundsOf("Input/Label"), boundsOf("Show"))) << "a long password";
  player.Tap("LoginWindow/Board/SignIn");

  player.WaitFor("FirstWindow");
  player.Seconds(0.5);
  player.Shot("start");
  player.Tap("FirstWindow/Server");
  player.Tap("ChooseServerWindow/Board/Cards/Card");
  player.Shot("server_choice");
  player.Tap("ChooseServerWindow/Board/Enter");
  WaitForAvatarMaker();
  // The tables reach the device while a server is being entered, so the file proves that the
  // transfer took place.
  EXPECT_TRUE(std::filesystem::exists(home + "/serverfiles/scene.bytes"));

  // The sink refers to the local string and mutex, so the former one must be back before the test
  // returns.
  SetLogSink(before);
  EXPECT_EQ(log.find("jingle-jangle"), std::string::npos);
  // Saving first makes sure that a password held in the settings would show up in a file. The
  // search also covers the server's database, which lies in the same folder.
  Settings::Save();
  for (auto& file : std::filesystem::recursive_directory_iterator(home))
    if (file.is_regular_file())
      EXPECT_EQ(Files::Read(file.path().string())->find("jingle-jangle"), std::string::npos) << file.path();
}

TEST_F(SignInJourney, TabLeadsToThePasswordAndARefusedNameIsNotKept) {
  player.WaitFor("LoginWindow/Board/Account/Input");
  player.Frames(2);
  Input::Post({.kind = InputEvent::Kind::Text, .text = "nobody"});  // the cursor starts in the name field
  player.Frames(2);
  // The three events must take effect in the order they were posted: ".here" completes the name to
  // "nobody.here", Tab moves the cursor, and the six letters of "secret" appear as six dots.
  Input::Post({.kind = InputEvent::Kind::Text, .text = ".here"});  // in the same frame as the Tab key
  Input::PostKey(Key::Tab);
  Input::Post({.kind = InputEvent::Kind::Text, .text = "secret"});
  player.Frames(2);
  EXPECT_EQ(player.Text("LoginWindow/Board/Account/Input"), "nobody.here");
  EXPECT_EQ(player.Text("LoginWindow/Board/Password/Input"), "●●●●●●");
  player.Tap("LoginWindow/Board/SignIn");
  player.Until("the attempt", [&] { return !server->Received<CS_PacketLoginLoginReq>().empty(); });
  // Something that must not happen cannot be waited for, so the refusal gets a second to arrive
  // before the settings are checked.
  player.Seconds(1);
  EXPECT_FALSE(Settings::Has("USERNAME"));
}

TEST_F(SignInJourney, AGuestSignsInWithOneTap) {
  player.Tap("LoginWindow/Board/Guest");
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, ReconnectsWhenServerAndNetworkReturn) {
  player.Tap("LoginWindow/Board/Guest");
  WaitForAvatarMaker();
  // The client will call this same port again, so the second server has to listen there.
  int port = server->Port();
  server = nullptr;
  player.Until("a lost line", [] { return !GameNetHandler::Instance().CheckIsConnect(); });
  player.WaitFor("ReconnectServerWindow");
  // A long pause makes the later check meaningful: when the note changes one frame after the
  // network returns, the return itself must have started the call, not the end of a short pause.
  player.Until("a long pause", [&] {
    return player.Text("ReconnectServerWindow/Board/Note") ==
           Format(Helper::GetLanguage("reconnect_wait"), 8);
  });
  player.Shot("reconnect");
  Device::network = 0;
  player.Until("that the device is offline", [&] {
    return player.Text("ReconnectServerWindow/Board/Note") == Helper::GetLanguage("reconnect_offline");
  });
  // The server is started while the device is still offline, so the first call after the network
  // returns finds it listening.
  StartServer(port);
  Device::network = 1;
  player.Frames(1);
  EXPECT_EQ(player.Text("ReconnectServerWindow/Board/Note"), Helper::GetLanguage("reconnect_calling"))
      << "at once";
  player.Until("the game again", [&] { return !player.Sees("ReconnectServerWindow"); });
  EXPECT_TRUE(Client::Instance().tcpClient->IsConnected());
}

TEST_F(SignInJourney, KeepsTheTypedAccountWhileTheServerIsUnreachable) {
  int port = server->Port();
  server->Do([&] { server->accounts.Register("mika.hale", "jingle-jangle"); });
  server = nullptr;
  // A host name instead of an address lets the test tell both apart: the message shows the name as
  // configured, and the login request carries the address found for it.
  ClientConfigs::Instance().server_ips = {"localhost"};
  player.Type("LoginWindow/Board/Account/Input", "mika.hale");
  player.Type("LoginWindow/Board/Password/Input", "jingle-jangle");
  player.Tap("LoginWindow/Board/SignIn");
  const std::string box = "MessageBoxWindow/Mask/Background/";
  EXPECT_NE(player.Text(box + "Board/Label").find(Format("localhost:{0}", port)), std::string::npos);
  player.Seconds(0.5);
  player.Shot("unreachable");
  player.Tap(box + "OKOne");
  StartServer(port);
  // Nothing is typed again here, so this succeeds only if the window kept both name and password.
  // The account itself survives in the database.
  player.Tap("LoginWindow/Board/SignIn");
  player.WaitFor("FirstWindow");
  EXPECT_EQ(server->Received<CS_PacketLoginLoginReq>().back()->host, "127.0.0.1") << "where that name leads";
}

TEST_F(SignInJourney, StartsTheGameAfterADisconnectAtTheStartScreen) {
  SignInByName();
  // Cutting the lines ends the connections but leaves the server listening, so the tap on Start
  // can connect again.
  server->CutLines();
  player.Until("a lost line", [] { return !Client::Instance().tcpClient->IsConnected(); });
  player.Tap("FirstWindow/Start");
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, StartIsOfferedAgainWhenTheServerStaysSilent) {
  SignInByName();
  // A ping answer arrives instead of the expected one. The line is thus visibly alive, and the
  // client must still notice that its request to enter was not answered.
  server->Replace<CS_PacketEnterGameReq>(
      [](Session& session, const auto&) { session.Send<CS_PacketLoginPingRes>(); });
  // The first round keeps the line open and the second cuts it during the wait; both must end with
  // the same tip and a Start button that works again.
  for (bool lineBreaks : {false, true}) {
    RecordTips();
    player.Tap("FirstWindow/Start");
    player.Tap(Player::PointOf(player.WaitFor("FirstWindow/Server")));  // too late to choose another server
    if (lineBreaks) server->CutLines();
    WaitForTip(Helper::GetLanguage("server_silent"));
  }
  server->Restore<CS_PacketEnterGameReq>();
  player.Tap("FirstWindow/Start");
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, ATipAppearsWhenTheServerDoesNotAnswer) {
  for (bool lineBreaks : {false, true}) {
    EnterWrongPassword();
    // Replaced only now, because the wrong password above needed a real answer to the same
    // request.
    server->Replace<CS_PacketLoginLoginReq>([](Session&, const auto&) {});
    // Clears the tip about the wrong password, since the wait below accepts any text.
    RecordTips();
    player.Tap("LoginWindow/Board/Guest");
    if (lineBreaks) server->CutLines();
    // A broken line has to be reported within two seconds, while mere silence is noticed only
    // after the client's patience runs out and so gets twenty.
    player.Until(
        "word of it", [] { return !Script::Global("tip").To<std::string>().empty(); }, lineBreaks ? 2 : 20);
    server->Restore<CS_PacketLoginLoginReq>();
  }
  player.Tap("LoginWindow/Board/Guest");
  WaitForAvatarMaker();
}

// While the server answers slowly, further taps must not send a second request to enter.
TEST_F(SignInJourney, ARepeatedTapOverASlowConnectionEntersOnce) {
  constexpr double kSlow = 7;  // seconds until each answer arrives
  // Connecting happens before the delay is installed, so the slowness applies to the guest's
  // sign-in and entry.
  EnterWrongPassword();
  server->Do([&] {
    server->between = [](Session& session, const std::string& body) {
      // The session may close during the delay. The weak pointer does not keep it alive, and an
      // answer to a closed session is dropped.
      session.server.After(kSlow, [to = session.weak_from_this(), body] {
        if (auto there = to.lock()) there->SendBody(body);
      });
    };
  });
  player.Tap("LoginWindow/Board/Guest");
  player.Until(
      "the making of an avatar",
      [&] {
        // Taps again in every check in which the button can be reached, as an impatient player
        // would. The limit of 60 seconds leaves room for eight answers in a row, 8 × 7 = 56.
        if (player.Reaches("LoginWindow/Board/Guest")) player.Tap("LoginWindow/Board/Guest");
        return Script::Global("opened").To<std::string>() == "CreateRoleWindow";
      },
      60);
  EXPECT_EQ(server->Received<CS_PacketEnterGameReq>().size(), 1u);
}

TEST_F(SignInJourney, StartWaitsForTheListOfServers) {
  std::function<void()> sendList;
  server->Do([&] {
    // Holds back the list of servers alone and passes every other answer on at once. The stored
    // function refers to the session, so the line must stay open until it has run.
    server->between = [&](Session& session, const std::string& body) {
      if (Frames::ReadIds(body).Key() == Server::MessageKeyOf<CS_PacketGsListRes>())
        sendList = [&session, body] { session.SendBody(body); };
      else
        session.SendBody(body);
    };
    server->accounts.Register("mika.hale", "jingle-jangle");
  });
  player.Type("LoginWindow/Board/Account/Input", "mika.hale");
  player.Type("LoginWindow/Board/Password/Input", "jingle-jangle");
  player.Tap("LoginWindow/Board/SignIn");
  player.Tap("FirstWindow/Start");
  // Start was tapped before the list existed and is not tapped again, so the client has to
  // remember the wish and enter when the list comes.
  server->Do(sendList);
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, ChoosingAnotherServerDoesNotReconnectToTheOldOne) {
  SignInByName();
  server->Replace<CS_PacketGsListReq>([](Session&, const auto&) {});
  server->CutLines();
  player.Until("a lost line", [] { return !Client::Instance().tcpClient->IsConnected(); });
  player.Tap("FirstWindow/Start");
  // The sign-in made the first request for the list; a second one shows that Start has opened a
  // new connection. Requests are counted even while their handler is replaced.
  player.Until("the new line", [&] { return server->Received<CS_PacketGsListReq>().size() > 1; });
  server->Restore<CS_PacketGsListReq>();
  // Opening the choice must cancel the entry that Start left pending. The following second gives a
  // forgotten one time to reach the server.
  player.Tap("FirstWindow/Server");
  player.Seconds(1);
  EXPECT_TRUE(server->Received<CS_PacketEnterGameReq>().empty());
}

TEST_F(SignInJourney, GivesUpWhenTheCharacterDataNeverArrives) {
  // The client is meant to log this error here, so it is announced beforehand.
  ExpectErrors("fallen silent on the way");
  server->Do([&] {
    std::string password;
    // This session has no connection and serves only to create a character for the guest account
    // of this device. With a character present, the sign-in goes on to load its data instead of
    // making an avatar.
    Session juno(*server, nullptr);
    juno.usersn = server->accounts.Guest(Device::Id(), password);
    Server::Players::Make(juno, "Juno");
  });
  server->Replace<CS_PacketUserinfoSelfReq>([](Session&, const auto&) {});
  player.Tap("LoginWindow/Board/Guest");
  player.WaitFor("MessageBoxWindow2", 30);
}

TEST_F(SignInJourney, TheListOfServersLoadsDespiteADisconnect) {
  server->Do([&] { server->accounts.Register("mika.hale", "jingle-jangle"); });
  server->Replace<CS_PacketGsListReq>([](Session&, const auto&) {});
  player.Type("LoginWindow/Board/Account/Input", "mika.hale");
  player.Type("LoginWindow/Board/Password/Input", "jingle-jangle");
  player.Tap("LoginWindow/Board/SignIn");
  player.Tap("FirstWindow/Server");
  player.WaitFor("ChooseServerWindow");
  player.Seconds(0.5);
  player.Shot("no_servers_yet");
  // With no list there is no server to pick, so the window must not let the player enter.
  EXPECT_FALSE(player.WaitFor("ChooseServerWindow/Board/Enter")->Need<Button>()->IsEnabled());
  player.Tap("ChooseServerWindow/Board/Close");
  // The first request for the list was swallowed, so the list can only come from another request
  // made over a new connection.
  server->CutLines();
  server->Restore<CS_PacketGsListReq>();
  player.Until("the servers", [] { return !ClientConfigs::Instance().serverList.empty(); });
  EXPECT_TRUE(server->Received<CS_PacketEnterGameReq>().empty()) << "that is for the player to say";
  player.Tap("FirstWindow/Server");
  player.Tap("ChooseServerWindow/Board/Cards/Card");
  player.Tap("ChooseServerWindow/Board/Enter");
  WaitForAvatarMaker();
}

// Waiting for a reconnect never leads back to the sign-in, however long it takes.
TEST_F(SignInJourney, EnteringAServerSurvivesDisconnects) {
  // Leaving the request for tables unanswered stops the entry halfway, the state in which the
  // outage begins.
  server->Replace<CS_PacketBinFileReq>([](Session&, const auto&) {});
  player.Tap("LoginWindow/Board/Guest");
  player.Until("the wait for tables", [&] { return !server->Received<CS_PacketBinFileReq>().empty(); });
  const int port = server->Port();
  server = nullptr;
  player.WaitFor("ReconnectServerWindow");
  player.Seconds(60);
  EXPECT_FALSE(player.Sees("MessageBoxWindow2"));

  StartServer(port);
  // The new server starts with its usual handlers, so nothing needs restoring from the old one.
  // This time the entry is halted at an earlier question, the one about table versions.
  server->Replace<CS_PacketBinFileVerReq>([](Session&, const auto&) {});
  player.Until("the way in", [&] { return !server->Received<CS_PacketBinFileVerReq>().empty(); }, 60);
  // Set before the cut, so that the next connection already meets silence in its handshake.
  server->Replace<CS_PacketLoginKeyReq>([](Session&, const auto&) {});
  server->CutLines();
  player.Seconds(20);  // the server stays silent during the next handshake
  EXPECT_FALSE(player.Sees("MessageBoxWindow2"));
  server->Restore<CS_PacketLoginKeyReq>();
  server->Restore<CS_PacketBinFileVerReq>();
  player.Until(
      "the making of an avatar",
      [] { return Script::Global("opened").To<std::string>() == "CreateRoleWindow"; }, 60);
}

TEST_F(SignInJourney, AFailedPlatformSignInCanBeRetried) {
  SignInByName();
  // With an empty OnOpen the window starts no sign-in of its own, and the test decides when and
  // how the platform answers.
  Script::Run("function ReloginWindow:OnOpen() end", "test");  // the test simulates the platform
  // Plays the platform's part: waits until the client asks, closes the waiting window and hands
  // the result to the callback. SdkFirstWindow must be open before this is called, as the callback
  // belongs to it.
  auto answers = [&](Args answer) {
    player.WaitFor("ReloginWindow");
    UIManager::CloseWindow("ReloginWindow");
    static_cast<SdkFirstWindow*>(UIManager::GetWindow("SdkFirstWindow").get())->LoginCallback(answer);
  };
  UIManager::OpenWindow("SdkFirstWindow");
  answers({false});
  player.WaitFor("MessageBoxWindow");
  UIManager::CloseWindow("MessageBoxWindow");
  player.Tap("FirstWindow/Start");
  // Success also names a server. The first entry exists because SignInByName waited for a filled
  // list.
  answers({true, ClientConfigs::Instance().serverList.begin()->first});
  player.Shot("platform_start");
  player.Tap("FirstWindow/Start");
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, AServerUnderMaintenanceCannotBeEntered) {
  SignInByName();
  RecordTips();
  // Only the client's copy of the list is changed. The real server would still accept, so the
  // refusal has to come before any request is sent.
  for (auto& [id, item] : ClientConfigs::Instance().serverList)
    item->serverStatus = static_cast<int>(ServerStatus::ServerStatus_Maintenance);
  player.Tap("FirstWindow/Start");
  WaitForTip(Helper::GetLanguage(9141));
  EXPECT_TRUE(server->Received<CS_PacketEnterGameReq>().empty());
}

TEST_F(SignInJourney, PingsAndSignsOutMinorsAfterTooMuchPlayTime) {
  SignInByName();
  // A single update longer than the ping interval makes the ping due without waiting for it.
  Client::Instance().Update(Client::kPingSeconds + 1);
  player.Until("a ping", [&] { return !server->Received<CS_PacketLoginPingReq>().empty(); });
  // The answer is built here and given straight to the handler, bypassing the server. The largest
  // possible play time exceeds any limit, and an age of 15 makes the player a minor.
  auto reply = Message::New<CS_PacketLoginLoginRes>();
  reply->ontime = INT32_MAX;
  sdkhelper::Instance()._age = 15;
  GameNetHandler::Instance().LoginLoginRes(Bytes(reply->Encode()));
  player.WaitFor("MessageBoxWindow2");
  EXPECT_EQ(GameNetHandler::Instance().username, "");
}

TEST_F(SignInJourney, ADisconnectWithinAnAnswerAllowsAnotherTap) {
  server->Replace<CS_PacketLoginAutoRegisterReq>(
      [](Session& session, const auto&) { session.SendRaw("\x40"); });
  player.Tap("LoginWindow/Board/Guest");
  player.Until("the request", [&] { return !server->Received<CS_PacketLoginAutoRegisterReq>().empty(); });
  server->CutLines();  // breaks the connection in the middle of a message
  player.Until("the end of the attempt", [&] { return !player.Sees("ReloginWindow"); });
  // The next attempt must start with an empty buffer; a leftover byte from the broken message
  // would garble its first answer.
  server->Restore<CS_PacketLoginAutoRegisterReq>();
  player.Tap("LoginWindow/Board/Guest");
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, AClosedConnectionIsReportedAtOnce) {
  RecordTips();
  server->Replace<CS_PacketLoginKeyReq>([](Session& session, const auto&) { session.Close(); });
  player.Tap("LoginWindow/Board/Guest");
  // Two seconds are too short for the usual patience with a silent server, so the tip must come
  // from the closing itself. WaitForTip takes no limit, hence the direct call.
  player.Until(
      "word of it",
      [] { return Script::Global("tip").To<std::string>() == Helper::GetLanguage("server_silent"); }, 2);
  server->Restore<CS_PacketLoginKeyReq>();
  player.Tap("LoginWindow/Board/Guest");
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, TheServerFullMessageStaysUntilItIsConfirmed) {
  constexpr int kFullServer = 5;
  const std::string box = "MessageBoxWindow2/Mask/Background/";
  server->Replace<CS_PacketEnterGameReq>([](Session& session, const auto&) {
    session.Send<CS_PacketEnterGameRes>([](auto& answer) { answer.res = Server::kServerFull; });
  });
  player.Tap("LoginWindow/Board/Guest");
  // The replaced handler refuses the first round. Afterwards the usual one is back, and choosing
  // the full server directly must lead to the same message.
  for (bool hasChosen : {false, true}) {
    if (hasChosen)
      static_cast<StartWindow*>(UIManager::GetWindow("FirstWindow").get())->OnChosen(kFullServer);
    player.WaitFor(box + "OKOne");
    // The message has to outlast these five seconds, as nothing but the player's tap may close it.
    player.Seconds(5);
    player.Shot("full_server");
    EXPECT_EQ(player.Text(box + "Board/Label"), "This server is full. Please choose another one.");
    player.Tap(box + "OKOne");
    server->Restore<CS_PacketEnterGameReq>();
  }
  player.Tap("FirstWindow/Server");
  player.Tap("ChooseServerWindow/Board/Cards/Card");
  player.Tap("ChooseServerWindow/Board/Enter");
  WaitForAvatarMaker();
}

TEST_F(SignInJourney, AFullServerIsReportedWhileAnotherMessageIsOpen) {
  RecordTips();
  // Atomic because the server's handler writes it while the test reads it. The answer is held back
  // until the other message is open.
  std::atomic<Session*> asks = nullptr;
  server->Replace<CS_PacketEnterGameReq>([&](Session& session, const auto&) { asks = &session; });
  player.Tap("LoginWindow/Board/Guest");
  player.Until("her question", [&] { return asks.load(); });
  UIManager::OpenWindow("MessageBoxWindow2", {"You have played for three hours."});
  server->Do([&] {
    asks.load()->Send<CS_PacketEnterGameRes>([](auto& answer) { answer.res = Server::kServerFull; });
  });
  // The message window is already taken, so the news must appear as a tip instead of replacing
  // what the player is reading.
  WaitForTip("This server is full. Please choose another one.");
}

TEST_F(SignInJourney, AConnectionAttemptEndsWithItsWindow) {
  server->Replace<CS_PacketLoginKeyReq>([](Session&, const auto&) {});
  player.Tap("LoginWindow/Board/Guest");
  player.Until("the call", [&] { return !server->Received<CS_PacketLoginKeyReq>().empty(); });
  UIManager::CloseWindow("ReloginWindow");
  // Moves the clock by the whole patience at once. The attempt must still be given up although the
  // window that showed it is gone.
  Time::Turn(AnswerWatch::kPatience);
  player.Until("its end", [] { return !Client::Instance().tcpClient->IsConnected(); });
}

TEST_F(SignInJourney, RefusedSignInsAndRegistrationsTellTheReason) {
  RecordTips();
  server->Do([&] {
    // The ban is stored under the number that Register returns and lasts well beyond the test.
    server->notes.Of<Server::Bans>().players[server->accounts.Register("mika.hale", "jingle-jangle")] = {
        Server::Now() + 3600, "Too loud at night."};
  });
  player.Tap("LoginWindow/Board/Register");
  // Capital letters must not make a new name: this one counts as taken, although "mika.hale" was
  // registered.
  player.Type("RegisterAccountWindow/Board/Account/Input", "Mika.Hale");
  player.Type("RegisterAccountWindow/Board/Password/Input", "drum-drum");
  player.Type("RegisterAccountWindow/Board/Again/Input", "drum");
  player.Tap("RegisterAccountWindow/Board/Create");
  WaitForTip("The two passwords differ.");
  // Typing adds to what the field holds, so "drum" becomes "drum-drum" and the two passwords
  // match.
  player.Type("RegisterAccountWindow/Board/Again/Input", "-drum");
  player.Tap("RegisterAccountWindow/Board/Create");
  WaitForTip("Somebody already has this name.");

  player.Tap("RegisterAccountWindow/Board/Back");
  player.Type("LoginWindow/Board/Account/Input", "Mika.Hale");
  player.Type("LoginWindow/Board/Password/Input", "drum-drum");
  player.Tap("LoginWindow/Board/SignIn");
  WaitForTip("Name or password is wrong.");
  player.Tap("LoginWindow/Board/Password/Input");
  Input::PostKey(Key::End);
  // Typing would otherwise append to the refused password. "drum-drum" has nine characters, so
  // nine Backspaces from the end empty the field, each with a frame of its own.
  for (int i = 0; i < 9; ++i) Input::PostKey(Key::Backspace), player.Frames(1);
  player.Type("LoginWindow/Board/Password/Input", "jingle-jangle");
  player.Tap("LoginWindow/Board/SignIn");
  player.WaitFor("MessageBoxWindow");
  player.Shot("banned");
  EXPECT_NE(player.Text("MessageBoxWindow/Mask/Background/Board/Label").find("Too loud at night."),
            std::string::npos);
}

}  // namespace

// Each registration sets a new guest password, so a second registration would invalidate the first answer.
TEST_F(SignInJourney, ADoubleTapOnGuestRegistersOnce) {
  RecordTips();
  player.Type("LoginWindow/Board/Account/Input", "mika.hale");
  player.Type("LoginWindow/Board/Password/Input", "a guess");
  // This refused attempt leaves the client connected, so the guest taps that follow need not wait
  // for a connection.
  player.Tap("LoginWindow/Board/SignIn");
  WaitForTip("Name or password is wrong.");
  player.Tap("LoginWindow/Board/Guest");
  // The second tap goes to the button's place on the screen right after the first, whether or not
  // the button still accepts it.
  TapBlindly(player, Player::PointOf(player.WaitFor("LoginWindow/Board/Guest")));
  WaitForAvatarMaker();
  EXPECT_EQ(server->Received<CS_PacketLoginAutoRegisterReq>().size(), 1u);
}
