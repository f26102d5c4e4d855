/*
 * Plays whole installs, updates and repairs of the game against a local update server, and checks
 * what the player sees and what the game reads. One map of asset bytes feeds both the package and
 * the server's files: a test edits the map, publishes it with Release, starts the game and waits
 * for the sign-in window, where the news file must match the map. Starts within a test share a
 * home folder, so a later one finds what an earlier one left. The game must be stopped before its
 * package is replaced.
 */
#include <gtest/gtest.h>

#include "client/app/application.hpp"
#include "client/app/game_updater.hpp"
#include "client/config/client_configs.hpp"
#include "client/config/data_manager.hpp"
#include "client/core/game_version.hpp"
#include "client/core/helper.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/rc4.hpp"
#include "client/resources/optional_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/data/rc4.hpp"
#include "engine/data/zip.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "engine/widgets/bars.hpp"
#include "engine/widgets/label.hpp"
#include "server/http/update_service.hpp"
#include "tests/errors.hpp"
#include "tools/build/build.hpp"
#include "tools/bundles/packager.hpp"
#include "tools/journey/player.hpp"

namespace fs = std::filesystem;

namespace {

// Marks which release is in use: tests change its text before a release, and WaitForSignIn
// compares what the game reads with the map.
constexpr const char* kNews = "UI/LD/Install/News.txt";

// The real game, installed from its package into an empty folder, with an update server of its own.
class UpdateJourney : public testing::Test {
 protected:
  // The process id in the folder's name keeps test processes that run at the same time apart. A
  // restart that the game asks for is merely counted, so a test must call Stop and Start itself
  // afterwards.
  void SetUp() override {
    ASSERT_TRUE(fs::exists("build/content/assets")) << "./check builds the content first";
    folder = fs::temp_directory_path() / ("update_journey" + std::to_string(getpid()));
    fs::remove_all(folder);
    // Phone::Use takes ownership, so the plain pointer is taken first. It serves the tests until
    // TearDown puts another phone in place.
    auto made = std::make_unique<DesktopPhone>();
    phone = made.get();
    phone->restart = [this] { ++restarts; };
    Phone::Use(std::move(made));
    // Packs only files for the first screens, as songs and models would take long.
    for (auto& entry : fs::recursive_directory_iterator("build/content/assets")) {
      std::string path = entry.path().lexically_relative("build/content/assets").generic_string();
      if (entry.is_regular_file() &&
          (path.starts_with("UI/") || path.starts_with("Install/") || path.starts_with("Sound/") ||
           path.find("MusicBg/") != path.npos || path.ends_with(".scene") || path.ends_with(".mixer") ||
           path == "setting.txt"))
        assets[path] = Build::Read(entry.path());
    }
    // Set after the loop, so that it replaces any text from the built content.
    assets[kNews] = "old";
    package = folder / "package.zip";
    // Release also fills the server's folder, so package and server begin with the same files.
    Release("18.1").WritePackage(package);
    ServeUpdates(server, (folder / "server").string(), 1);
  }
  // The game stops before its phone and folder go. CodeVersion and chosenGateway are static and
  // would carry over into the next test. The old phone's restart callback points at this fixture,
  // so that phone must not outlive it either.
  void TearDown() override {
    Stop();
    Common::ResourceManager::CodeVersion = 18.1f;
    ClientConfigs::chosenGateway.clear();
    Phone::Use(std::make_unique<DesktopPhone>());
    fs::remove_all(folder);
  }

  // Writes the server's files at once, even where the caller drops the returned packager.
  // Release("18.1") alone is thus an update to download, while chaining WritePackage(package) also
  // changes what the next start installs from.
  Packager Release(const std::string& version) {
    Packager packager({.version = version});
    for (auto& [path, bytes] : assets) packager.Add(path, bytes);
    packager.WriteServerFiles(folder / "server");
    return packager;
  }
  // The flag is set first, so that Stop also ends a start that did not get through. The home
  // folder stays the same for the whole test; the package may have been replaced since the last
  // start.
  void Start() {
    running = true;
    Application::Start({.package = package.string(),
                        .home = (folder / "home").string(),
                        .draws = !PicturesFolder().empty()});
    SetServerAddress();
  }
  // Needs running scripts, so a test whose scripts may not come up has to start the application
  // directly. Both gateway settings get the local address, so that either leads to the test's
  // server.
  void SetServerAddress() {
    player.Until("the scripts", [] { return LuaManager::Exists() && LuaManager::Instance().IsRunning(); });
    ClientConfigs::Instance().gateways = ClientConfigs::Instance().gateways2 = server.Url() + "gateway.txt";
  }
  // The exchange lets TearDown call this after a test has already stopped the game: the second
  // call skips Application::Stop.
  void Stop() {
    if (std::exchange(running, false)) Application::Stop();
    StreamingAssetLoad::Release();  // the next start reads another package
  }
  // Reaching the window is not enough, as the news must be that of the map. A test that edits the
  // news therefore has to publish it before calling this.
  void WaitForSignIn() {
    player.WaitFor("LoginWindow", 60);
    EXPECT_EQ(Assets::Bytes(kNews), assets[kNews]);
  }
  // Opens windows in turn, and checks for leaks.
  void CheckForLeaks() {
    // Both rounds have an even length, so their last index, 3 or 99, is odd and LoginWindow is the
    // window left open each time. An odd length would compare the counts of two different windows.
    auto& manager = Common::ResourceManager::Instance();
    auto visit = [&](int times) {
      for (int i = 0; i < times; ++i) {
        Qm::UIManager::OpenWindow(i % 2 ? "LoginWindow" : "RegisterAccountWindow");
        player.Frames(1);
      }
      player.Seconds(1);
      // Assets that script objects hold can go only after those objects are collected, so
      // unloading is repeated with time in between: five rounds of three seconds.
      for (int i = 0; i < 5; ++i) {
        Common::ResourceManager::UnloadUnusedAssets();
        player.Seconds(3);  // until the scripts' garbage is collected
      }
      return std::pair(manager.LoadedAssetBundles(),
                       World::Find("NormalUI")->AllInChildren<Component>().size());
    };
    constexpr int kNextSong = 1;  // the background music may load another song file
    // The short round loads what is loaded once and then kept, so that this does not count as a
    // leak in the long one.
    const auto [filesBefore, partsBefore] = visit(4);
    EXPECT_GT(filesBefore, 0) << "those of the open window stay";
    const auto [files, parts] = visit(100);
    // With 10 files before, 11 pass and 12 fail, while the number of components must match
    // exactly.
    EXPECT_LE(files, filesBefore + kNextSong);
    EXPECT_EQ(parts, partsBefore);
  }
  // Removes a table from the next release's package.
  void RemoveATable() {
    // A reference, so the assignment at the end replaces the asset itself; nothing reaches the
    // server or a package before the next Release. Tests recognise the changed tables by a throne
    // table without rows.
    auto& packed = assets["Install/Unpackage/Data.bin"];
    auto tables = OpenPackedArchive(packed);
    ZipWriter changed;
    for (std::size_t i = 0; i < tables->Entries().size(); ++i)
      if (auto& name = tables->Entries()[i].name; Lower(name) != "data/throne.bytes")
        changed.Add(name, tables->Read(i));
    packed = PackArchive(changed.Finish());
  }
  // Taps "Repair" while the update is stalled.
  void AskForRepair() {
    // Replaces the network check in the running scripts by an empty function, so the update waits
    // until ContinueUpdate moves it on. The change lives in these scripts alone: a later start
    // loads them afresh.
    Script::Run("function Common.SelfUpdateManager:CheckNetWork() end", "test");
    player.Tap("LaunchWindow/Repair");
    player.WaitFor("LaunchWindow/Prompt");
  }
  // Sets the update's state directly, as the emptied CheckNetWork no longer leads there.
  static void ContinueUpdate() {
    Script::Run("Common.SelfUpdateManager.Instance:ChangeCurrentUpdateState(1, true, nil)", "test");
  }
  // Acts as the system's installer once the player agrees.
  void Install(const std::string& version) {
    player.Until("the installer", [&] { return !phone->installed.empty(); }, 60);
    player.Shot("installs_" + version);
    // Stop lets go of the old package before it is overwritten, and the copy is complete before
    // Start reads it. The exchange empties the path, so the next call waits for a new one instead
    // of finding this one.
    Stop();
    fs::copy_file(std::exchange(phone->installed, {}), package, fs::copy_options::overwrite_existing);
    ++phone->packageVersion;
    // The same program goes on running, so the code version that a real installation would bring
    // is set by hand.
    Common::ResourceManager::CodeVersion = ToNumber<float>(version).value();
    Start();
    WaitForSignIn();
    EXPECT_TRUE(Files::List(Device::persistentPath, ".apk").empty());
  }

  Player player{PicturesFolder()};
  HttpServer server;
  DesktopPhone* phone = nullptr;
  fs::path folder, package;
  // Path to bytes, the content of the next Release.
  std::map<std::string, std::string> assets;
  int restarts = 0;
  bool running = false;
};

}  // namespace

TEST_F(UpdateJourney, InstallsPlaysAndStaysUpToDate) {
  // Provoked on purpose: the 503 by the failing server, Throne.bytes by the table that is removed
  // further down.
  ExpectErrors("newversion.txt", "503", "Throne.bytes");
  // With 1, each request fails, so the first start meets a server that is down. With 0, the retry
  // after the prompt gets through.
  server.faults.failEvery = 1;
  Start();
  player.WaitFor("LaunchWindow/Prompt", 60);
  player.Shot("no_server");
  EXPECT_FALSE(player.Reaches("LaunchWindow/Repair")) << "its question would take the place of this one";
  server.faults.failEvery = 0;
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  WaitForSignIn();
  CheckForLeaks();
  // Restarts the scripts while the program goes on. The one frame lets the routine begin; without
  // it, SetServerAddress could find the old scripts still running and return too early.
  Script::Run("Game.Instance:StartRoutine(LuaManager.Instance:Restart())", "test");
  player.Frames(1);
  SetServerAddress();
  WaitForSignIn();
  EXPECT_GT(DataManager::Instance()._throneDatas->Count(), 0);
  Stop();

  // A recording left in the cache folder must be gone after the next start.
  const std::string voice = (folder / "home/cachefile/voice.mp3").string();
  Files::Write(voice, "of the last run");
  assets[kNews] = "new files";
  // At 1,000,000 bytes a second, these 3,000,000 bytes take about three seconds if sent as they
  // are, which leaves time to see the bar pass its half. Setting the rate to 0 later lifts the
  // limit.
  assets["UI/LD/Install/Big.txt"] = std::string(3000000, 'x');
  RemoveATable();
  // The version stays 18.1, so the game fetches files and does not ask to install a package.
  Release("18.1");
  server.faults.bytesPerSecond = 1000000;
  Start();
  const auto bar = player.WaitFor("LaunchWindow/Progress/Bar", 60)->Get<ProgressBar>();
  player.Until("half of the files", [&] { return bar->Value() > 0.5f; }, 60);
  player.Shot("downloads");
  server.faults.bytesPerSecond = 0;
  WaitForSignIn();
  EXPECT_FALSE(Files::Exists(voice));
  EXPECT_EQ(DataManager::Instance()._throneDatas->Count(), 0) << "the new tables count at once";
  Stop();

  for (std::string version : {"19.0", "20.0"}) {  // 19.0 comes as a patch, 20.0 as a whole package
    assets[kNews] = version;
    auto made = folder / "made.zip";
    Release(version).WritePackage(made);
    std::vector<std::pair<std::string, fs::path>> older;
    // The package still holds the installed 18.1 here, as Install overwrites it later. A patch
    // must be made against exactly the package that the phone has.
    if (version == "19.0") older.emplace_back("18.1", package);
    // Otherwise the patch for 19.0 would still lie there when 20.0 is offered.
    fs::remove_all(folder / "server/patch");
    Packager::WritePatches(folder / "server/patch", made, version, "game", "festival", older);
    // Limits the search for a patch below to the transfers of this update.
    server.ForgetTransfers();
    Start();
    player.WaitFor("LaunchWindow/Prompt", 60);
    player.Shot("asks_" + version);
    player.Tap("LaunchWindow/Prompt/Board/Yes");
    Install(version);
    bool patched = false;
    for (auto& transfer : server.Transfers()) patched |= transfer.path.ends_with(".patch");
    // True for 19.0, which lists an older package, and false for 20.0, whose list is empty.
    EXPECT_EQ(patched, !older.empty());
    Stop();
  }
}

// Each build on a developer's machine rebuilds the package like this.
TEST_F(UpdateJourney, ARebuiltPackageInstallsItsFilesWithoutDownloads) {
  Start();
  WaitForSignIn();
  Stop();
  assets[kNews] = "built anew";
  RemoveATable();
  Release("18.1").WritePackage(package);
  // The version text is 18.1 as before, so this number is what tells the rebuilt package from the
  // installed one.
  ++phone->packageVersion;
  server.ForgetTransfers();
  ExpectErrors("Throne.bytes");
  Start();
  WaitForSignIn();
  // No rows means that the tables came from the rebuilt package and not from the first
  // installation.
  EXPECT_EQ(DataManager::Instance()._throneDatas->Count(), 0);
  for (auto& transfer : server.Transfers())
    EXPECT_TRUE(transfer.path.ends_with("newversion.txt")) << transfer.path << " was in the package";
}

TEST_F(UpdateJourney, TestersChooseTheGameServer) {
  assets["setting.txt"] = Rc4Text(R"({"SelectIp": true, "DownloadName": "game"})", Rc4::BuiltInKey());
  Release("18.1").WritePackage(package);
  Start();
  player.WaitFor("LaunchWindow/Server", 60);
  EXPECT_EQ(player.Text("LaunchWindow/Server/Board/Address/Input"), "127.0.0.1") << "what the gateway names";
  player.Type("LaunchWindow/Server/Board/Port/Input", "7");
  player.Shot("server");
  player.Tap("LaunchWindow/Server/Board/Choose");
  WaitForSignIn();
  // The gateway names port 1, the number given to ServeUpdates in SetUp. Typing adds to the text
  // in the field, so 1 and 7 make 17.
  EXPECT_EQ(ClientConfigs::Instance().server_ports, std::vector{17});
}

TEST_F(UpdateJourney, AVersionMismatchSaysWhichSideMustUpdate) {
  const std::string resources = "resourceUrl = " + server.Url() + "\n";
  std::string gateway = resources + "[earlier games]\n" + resources;  // old servers send no version numbers
  assets[kNews] = "not for this game";
  Release("18.1");
  // Captures the text by reference, so that each later assignment to it changes the next answer
  // without a new handler.
  server.Answers("/gateway.txt", [&](auto&) { return HttpServer::Answer{gateway}; });
  Start();
  auto says = [&](const char* id) {
    player.WaitFor("LaunchWindow/Prompt", 60);
    EXPECT_EQ(player.Text("LaunchWindow/Prompt/Board/Text"), Helper::GetLanguage(id));
    player.Shot(id);
  };
  says("launch_fail_old_town");
  // A server dated one later than the game means that the game is the older side.
  gateway = Format("[version 0123 {0}]\n", GameVersion::kDate + 1) + resources;
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  says("launch_fail_old_game");
  gateway = Format("[version 0123 {0}]\n", GameVersion::kDate) + resources;  // same date, different sources
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  says("launch_fail_other_game");
  // The server offers other news all along, so the old text shows that the game stopped at the
  // mismatch, before any download.
  EXPECT_EQ(Assets::Bytes(kNews), "old") << "it has fetched nothing";
  ServeUpdates(server, (folder / "server").string(), 1);  // the server has been updated
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  WaitForSignIn();
}

TEST_F(UpdateJourney, UnreadableUpdateFilesCanBeRetried) {
  ExpectErrors("Data.bin is damaged", "the new tables cannot be read", "LoginWindow", "does not open");
  // The first obstacle is a gateway file with an empty address and a port that is no number; the
  // second is a table archive that does not open.
  server.Answers("/gateway.txt", [](auto&) { return HttpServer::Answer{"resourceUrl =\nserver_ports = x"}; });
  const std::string tables = std::exchange(assets[LuaManager::kTables], "no archive");
  Release("18.1");
  Start();
  player.WaitFor("LaunchWindow/Prompt", 60);
  player.Shot("unreadable");
  // Only the gateway is mended, so the next prompt must come from the tables. Port 1 below proves
  // that the new gateway file was read.
  ServeUpdates(server, (folder / "server").string(), 1);
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  player.WaitFor("LaunchWindow/Prompt", 60);
  EXPECT_EQ(ClientConfigs::Instance().server_ports, std::vector{1}) << "now it is the tables";
  // Restored before the loop releases again, so that the prompts there come from the sign-in
  // window alone.
  assets[LuaManager::kTables] = tables;

  const std::string path = "UI/login/LoginWindow.tmpl", signIn = assets[path];
  for (const bool isThere : {false, true}) {  // the sign-in window's file is missing, then invalid
    assets.erase(path);
    if (isThere) assets[path] = "<object/>";
    Release("18.1");
    player.Tap("LaunchWindow/Prompt/Board/Yes");
    player.WaitFor("LaunchWindow/Prompt", 60);
    player.Shot("no_sign_in");
  }
  assets[path] = signIn;
  Release("18.1");
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  WaitForSignIn();
}

TEST_F(UpdateJourney, AnOpenRepairQuestionOutlastsTheUpdate) {
  assets[kNews] = "new";
  Release("18.1");
  Start();
  WaitForSignIn();
  // Asked while the game runs and after the update, so that it names the file now in use. It is
  // damaged once the game has stopped.
  const std::string copy = Common::ResourceManager::GetFilePath(kNews);
  Stop();
  Files::Write(copy, "damaged");
  Start();
  AskForRepair();
  ContinueUpdate();
  // The update reaches its end while the question is still open; the answer given afterwards must
  // still start the repair.
  player.Until("the update's end", [&] {
    return player.Text("LaunchWindow/Progress/Title") == Helper::GetLanguage("launch_done");
  });
  player.Shot("repair");
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  player.Until("the end of the repair", [&] { return restarts == 1; }, 60);
  Stop();
  Start();
  // Compares the news with the map, so the damaged text must have been replaced.
  WaitForSignIn();
}

TEST_F(UpdateJourney, ARequestedRepairSurvivesTheRestartForNewScripts) {
  // Changed scripts make the update ask for a restart. This text is no real script archive, so the
  // test ends at that restart and does not start the game again.
  assets[LuaManager::kScripts] = "new scripts";
  Release("18.1");
  Start();
  AskForRepair();
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  ContinueUpdate();
  player.Until("the restart", [&] { return restarts == 1; }, 60);
  EXPECT_EQ(Settings::GetInt("FIX_GAME_CLIENT"), 1) << "the next start repairs";
}

TEST_F(UpdateJourney, OnlyLocalMusicPlaysUntilTheServerIsKnown) {
  Start();
  Script::Run("function Common.SelfUpdateManager:CheckNetWork() end", "test");
  // A reference to the static pointer, so the wait below notices the controller as soon as it
  // exists.
  auto& sound = SoundController::Instance;
  player.Until("music", [&] { return sound && sound->BgAudio()->IsPlaying(); });
  std::set<std::string> heard;
  for (int track = 0; track < 4; ++track) {
    const int before = sound->mBgIndex;
    heard.insert(sound->CurrBgMusicID());
    // Jumps almost to the end, so that the track runs out by itself and the game picks the next
    // one.
    sound->SetBackgroundProgress(0.999f);
    player.Until(
        "the next track", [&] { return sound->mBgIndex != before && sound->BgAudio()->IsPlaying(); }, 20);
  }
  // Four tracks are played, but the set keeps one entry for each id: the two local songs take
  // turns.
  EXPECT_EQ(heard.size(), 2) << "the others are to be fetched";
}

TEST_F(UpdateJourney, ARepairAsksForNoMusicThatThePackageLacks) {
  Start();
  WaitForSignIn();
  // These songs now lie in the home folder, though not in the package. The repair must cope with
  // having lost them.
  for (int track : {21, 22, 23, 25}) {
    const std::string path = Format("Optional/MusicBg/{0}.mp3", track);
    OptionalFiles::Fetch(World::Find("NormalUI"), path, nullptr, nullptr);
    player.Until(path, [&] { return OptionalFiles::AreHere(path); });
  }
  // Makes the next start a repair; saved before the game stops, so that the start can read it.
  Settings::SetInt("FIX_GAME_CLIENT", 1);
  Settings::Save();
  Stop();
  ExpectErrors("Run to fix game client");
  Start();
  Script::Run("function Common.SelfUpdateManager:CheckNetWork() end", "test");
  player.Seconds(3);
}

TEST_F(UpdateJourney, TheLaunchScreenWorksAfterUnpacking) {
  Start();
  Device::network = 0;
  player.WaitFor("LaunchWindow/Prompt");
  Script::Run("UpdateWindow.Instance:ShowDecompress(0.999)", "test");
  // 0.999 shows as 99%, so the figure is cut and not rounded: 100% must not appear before the end.
  EXPECT_EQ(player.Text("LaunchWindow/Progress/Percent"), "99%");
  player.Shot("unpacks");
  Script::Run("UpdateWindow.Instance:DecompressFinish()", "test");
  EXPECT_FALSE(player.Sees("LaunchWindow/Progress"));
  // The end of unpacking hides the progress bar, and a later update state has to bring it back.
  Script::Run("Common.SelfUpdateManager.Instance:ChangeCurrentUpdateState(0, true, nil)", "test");
  EXPECT_TRUE(player.Sees("LaunchWindow/Progress/Bar"));
  Device::network = 1;
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  WaitForSignIn();
}

TEST_F(UpdateJourney, FailedStartsLeadToOneQuestionAndARepair) {
  ExpectErrors("Run to fix", "the transfer was aborted");
  // Replaces SetServerAddress, which would wait for scripts that the fourth start does not load.
  ClientConfigs::chosenGateway = server.Url() + "gateway.txt";
  int questions = 0;
  // Counts the questions and answers the first one with 1.
  phone->answerDialog = [&](auto&) { return ++questions; };
  for (int start = 1; start <= 4; ++start) {
    running = true;
    Application::Start({.package = package.string(), .home = (folder / "home").string(), .draws = false});
    // Three starts end after a single frame and so count as failed. The fourth asks its question
    // and quits without loading scripts; the start after the loop then repairs without asking
    // again.
    player.Frames(start < 4 ? 1 : 10);
    EXPECT_EQ(Device::quit, start == 4);
    EXPECT_EQ(LuaManager::Exists(), start < 4) << "it asks before it reads what may be broken";
    Stop();
  }
  Start();
  EXPECT_EQ(questions, 1);
  player.Until("the end of the repair", [&] { return restarts == 1; }, 60);
  Stop();
  Start();
  WaitForSignIn();
}

TEST_F(UpdateJourney, AnUnwritableDiskIsReportedToThePlayer) {
  ExpectErrors("room", "gateway.txt");
  Start();
  WaitForSignIn();
  Stop();
  // Folders that block the files simulate a full disk.
  const fs::path home = Device::persistentPath, inTheWay[] = {home / "room", home / "gateway.txt"};
  // The inner folder keeps each of them from being empty, so that they can neither be written as
  // files nor removed by a plain delete.
  for (auto& path : inTheWay) fs::create_directories(path / "full");
  Start();
  player.WaitFor("LaunchWindow/Prompt", 30);
  EXPECT_EQ(player.Text("LaunchWindow/Prompt/Board/Text"), Helper::GetLanguage("start_no_room"));
  const auto title = player.WaitFor("LaunchWindow/Prompt/Board/Ribbon/Title")->Get<Label>();
  // The processed text would differ if the label had to shorten the title.
  EXPECT_EQ(title->ProcessedText(), title->Text()) << "it is read whole";
  player.Shot("full_disk");
  for (auto& path : inTheWay) fs::remove_all(path);
  player.Tap("LaunchWindow/Prompt/Board/Yes");
  WaitForSignIn();
}

TEST_F(UpdateJourney, ScriptsThatFailAtTheStartAreRepairedOnce) {
  ExpectErrors("sour note", "Run to fix");
  // Replaces the scripts' entry function after they have loaded but before the update calls it, so
  // the given body runs as the game's start.
  auto startWith = [&](const std::string& body) {
    Start();
    Script::Run("function StartLuaGame() " + body + " end", "test");
    player.Seconds(1);
  };
  // Fails a little after the start, from a timer. This sets the repair flag and asks for one
  // restart.
  startWith("TimerManager.Instance:AddFarmeTimer(2, function() error 'sour note' end, {})");
  EXPECT_EQ(std::pair(restarts, Settings::GetInt("FIX_GAME_CLIENT")), std::pair(1, 1));
  EXPECT_FALSE(Device::quit);
  Stop();
  // Fails again at the start that was to repair. The count stays at 1 and the game quits, so a
  // lasting error cannot restart it for ever.
  startWith("error 'sour note'");
  EXPECT_EQ(restarts, 1);
  EXPECT_TRUE(Device::quit) << "the player has answered the dialog";
}

TEST_F(UpdateJourney, AnUnreadableFirstSceneLeadsToARepair) {
  ExpectErrors("Game.scene", "Run to fix");
  const std::string scene = std::exchange(assets["Game.scene"], "rubbish");
  Release("18.1");
  Start();
  WaitForSignIn();  // works, as the old scene was loaded before the update
  Stop();
  running = true;
  // Started directly, as Start would wait for scripts that an unreadable first scene may keep from
  // running.
  Application::Start({.package = package.string(), .home = (folder / "home").string(), .draws = false});
  player.Until("the restart", [&] { return restarts == 1; });
  Stop();
  assets["Game.scene"] = scene;
  Release("18.1");
  Start();
  // The count goes on from the failed start: 1 was its request for a repair, 2 is the end of that
  // repair.
  player.Until("the end of the repair", [&] { return restarts == 2; }, 60);
  Stop();
  Start();
  WaitForSignIn();
}
