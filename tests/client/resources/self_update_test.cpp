/*
 * Runs the self-update against a local server and compares the sequence of states that it goes
 * through with the expected one. A test changes the release, the server's answers or the settings,
 * then calls Run, which starts the manager and waits. Every reported step passes through
 * RecordStep, which logs its state and keeps its callback; WaitForEnd calls that callback as a
 * player's confirmation would, until a last state or a failure code arrives. The manager, client
 * configs, device and settings are global, so what a test changes there outlasts a single run.
 */
#include "client/resources/self_update_manager.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/game.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/native.hpp"
#include "engine/data/lzma.hpp"
#include "engine/device/phone.hpp"
#include "engine/script/script.hpp"
#include "tests/client/client_settings.hpp"
#include "tests/client/resources/installation.hpp"
#include "tests/errors.hpp"
#include "tools/build/build.hpp"

using Common::ResourceManager;
using Common::SelfUpdateManager;
using Common::UpdateState;
using enum Common::UpdateState;

namespace {

using States = std::vector<int>;

// Confirms everything at the launch screen, and records what was shown.
class SelfUpdate : public testing::Test {
 protected:
  // The server belongs to game, a member, so it already exists when this body runs. The settings,
  // phone, script hook and resource list must be in place before a test calls Start.
  SelfUpdate() {
    FillClientSettings();
    auto made = std::make_unique<DesktopPhone>();
    // The raw pointer is kept because ownership moves to Phone; it stays usable while this phone
    // is the one in use.
    phone = made.get();
    Phone::Use(std::move(made));
    phone->restart = [this] { ++restarts; };
    game.server.Answers("/gateway.txt", [](auto&) { return HttpServer::Answer{"here"}; });
    // Takes the place of the scripts that turn the gateway's answer into client configs. The text
    // of the answer is ignored, and both resource addresses lead to the same local server.
    HostCallLuaFunctions::SetClientConfigs = [this](std::string) -> std::string {
      auto& configs = ClientConfigs::Instance();
      configs.resourceUrl = configs.resourceUrl2 = game.server.Url();
      configs.patchUrl = game.server.Url() + "patch/";
      configs.channelName = "festival";
      configs.updateInGame = updatesInGame;
      return {};
    };
    Game::BuildSettings = {};
    Game::BuildSettings.DownloadName = "game";
    ResourceManager::Instance().Init();
    (new Node("MobileMessageAcceptor"))->Add<MobileMessageAcceptor>();
  }
  // The hook and the phone's restart callback both capture this fixture, so they are replaced
  // before its members are destroyed. The network is switched back on for tests that follow one
  // that turned it off.
  ~SelfUpdate() override {
    HostCallLuaFunctions::SetClientConfigs = nullptr;
    Phone::Use(std::make_unique<DesktopPhone>());
    Device::network = 1;
  }

  // Runs the update until its last state, or its first failure.
  void Run() { Run(game.server.Url()); }
  // Starts from an empty record, with -1 meaning no failure. The flag ended is not reset here,
  // since RecordStep assigns it anew with each step; tests that bypass Run clear it themselves.
  void Run(const std::string& server) {
    states.clear();
    failure = -1;
    ClientConfigs::Instance().gateways = server + "gateway.txt";
    SelfUpdateManager::Instance().Start([this](auto step) { RecordStep(step); }, nullptr,
                                        [this](int code) { failure = code; });
    EXPECT_TRUE(WaitForEnd());
  }
  bool WaitForEnd() {
    return Installation::Until([&] {
      // The callback is taken out before it is called, because it may report the next step at once
      // and set waiting again. Clearing it afterwards would lose that step.
      if (waiting) std::exchange(waiting, nullptr)();
      return failure >= 0 || ended;
    });
  }
  void RecordStep(std::shared_ptr<Common::UpdateStep> step) {
    // A state reported twice in a row is logged once and ends the run. Steps such as the store or
    // the installation come back after being confirmed, and would otherwise be confirmed forever.
    bool again = !states.empty() && states.back() == static_cast<int>(step->State);
    if (!again) states.push_back(static_cast<int>(step->State));
    if (overtakes) overtakes(step->State);
    // Kept for each step, also for those without a tip, so that a test can repeat the last step
    // after a failure or confirm a restart.
    retry = step->CallBack;
    ended = step->State == UpdateFinish || again;
    // A restart is not confirmed automatically; the test does that through retry when it wants to
    // see the restart.
    ended = ended || step->State == RestartClient;
    if (step->showTip && !ended) waiting = step->CallBack;
  }
  // Gives "none" for an asset that cannot be loaded, so a missing file shows up in a comparison of
  // texts.
  std::string AssetText(const char* path) {
    auto asset = Common::ResourceLoader::Load<TextAsset>(path);
    return asset ? asset->text : "none";
  }

  Installation game{
      {{"A.txt", "a"}, {"B.txt", "b"}, {"Optional_3/C.txt", "c"}, {"Install/Unpackage/Data/D.bin", "d"}}};
  DesktopPhone* phone;
  int restarts = 0, failure = -1;
  bool ended = false, updatesInGame = true;
  States states;
  VoidCallBack retry, waiting;
  std::function<void(UpdateState)> overtakes;  // called before each state, to change the server
};

}  // namespace

TEST_F(SelfUpdate, DownloadsOnlyChangedFiles) {
  ExpectErrors("no asset B.txt");
  Run();
  // The run stops after state 3, the version check, because the server's checksum matches the
  // stored list.
  EXPECT_EQ(states, States({0, 1, 2, 3, 17})) << "nothing new";

  const auto shown = Common::ResourceLoader::Load<TextAsset>("A.txt");  // stays loaded during the update
  // This is a copy of the current release; nothing reaches the server until Release publishes it.
  auto assets = game.released;
  assets["A.txt"] = "changed";
  assets["New.txt"] = "new";
  assets.erase("B.txt");
  game.Release(assets);
  // Forgetting the earlier transfers makes the count below cover this run alone.
  game.server.ForgetTransfers();
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 6, 7, 8, 17}));
  EXPECT_EQ(AssetText("A.txt") + AssetText("New.txt") + AssetText("B.txt"), "changednewnone");
  // The asset that was loaded before keeps its old text although its file was replaced.
  EXPECT_EQ(shown->text, "a");
  EXPECT_EQ(game.server.Transfers().size(), 4u) << "version, list and two files";
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 3, 17}));
  ASSERT_TRUE(ResourceManager::Instance().Init()) << "and it starts again";

  assets["Install/Unpackage/Data/D.bin"] = "new tables";
  game.Release(assets);
  Run();
  // Changed tables add state 16 before the end.
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 6, 7, 8, 16, 17}));
  assets["Install/Unpackage/Data/D.bin"] = "d";
  game.Release(assets);
  Run();
  // State 8, the download, is absent because the package holds these tables already, but 16 is
  // still needed to switch back to them.
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 6, 7, 16, 17})) << "back to the package's tables";
  assets["Install/Unpackage/Lua.bin"] = "new scripts";
  game.Release(assets);
  Run();
  // Changed scripts end in 15, a restart, instead of 17.
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 6, 7, 8, 15}));
  retry();
  EXPECT_TRUE(Installation::Until([&] { return restarts == 1; }));

  // An optional file is fetched at its resource level, or to replace an existing copy.
  auto after = [&](std::string text) {
    assets["Optional_3/C.txt"] = text;
    game.Release(assets);
    Run();
    return Files::Exists(game.DataPathOf("Optional_3/C.txt")) ? AssetText("Optional_3/C.txt") : "not here";
  };
  ResourceManager::SetOptionalResourveLevel(2);
  EXPECT_EQ(after("of another level"), "not here");
  ResourceManager::SetOptionalResourveLevel(3);
  EXPECT_EQ(after("of its level"), "of its level");
  // With no level chosen the file would not be fetched for its level; it is fetched because an
  // older copy exists.
  Settings::SetInt("RESOURCE_OPTIONAL_STATE", 0);
  ResourceManager::Instance().ClearLoadedAssetBundles();
  EXPECT_EQ(after("in place of the copy"), "in place of the copy");
}

TEST_F(SelfUpdate, TablesThatANewPackageAlreadyHasAreNotReplaced) {
  auto assets = game.released;
  assets["Install/Unpackage/Data/D.bin"] = "new tables";
  game.Release(assets);
  Run();
  // The new package contains the tables that the update had stored. The next release changes A
  // alone, so a state 16 here would mean that identical tables were switched needlessly.
  game.InstallPackage();
  ASSERT_TRUE(ResourceManager::Instance().Init());
  assets["A.txt"] = "changed";
  game.Release(assets);
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 6, 7, 8, 17})) << "the tables that are in use stay";
}

TEST_F(SelfUpdate, KeepsArrivedFilesWhenOthersFail) {
  ExpectErrors("download file", "404");
  // Reads the list from disk, not from the manager, since the stored checksums decide what a later
  // run fetches.
  auto listed = [](const char* path) {
    auto list = ResourceManager::LoadResourceDatas(ResourceManager::DataPath + "NewResourceList.ab");
    return list->Find(Common::ResourceKey(path))->crc;
  };
  const auto oldB = listed("B.txt");
  auto assets = game.released;
  assets["A.txt"] = assets["B.txt"] = "changed";
  game.Release(assets);
  // The release still lists B, but its file is gone, so this one download fails while A's
  // succeeds. On the server, files lie directly in the folder, without the two-letter folders of
  // the data path.
  std::filesystem::remove(game.folder / "server/Android" / (Common::ResourceKey("B.txt") + ".ab"));
  Run();
  EXPECT_EQ(failure, 0);
  // A's record moves to the new checksum and B's keeps the old one, so the next run still sees B
  // as outdated and need not fetch A again.
  EXPECT_EQ(listed("A.txt"), Crc32OfFile(game.DataPathOf("A.txt")));
  EXPECT_EQ(listed("B.txt"), oldB);
}

TEST_F(SelfUpdate, ARepairDeletesUnlistedFiles) {
  ExpectErrors("Init fail", "Run to fix");
  // The name has the proper form, but its key is in no list, so a repair can recognise the file
  // only by comparing the folder with the list.
  const std::string stray = ResourceManager::DataPath + ResourceManager::GetResourceFileName(Md5("gone"), "");
  for (bool asksForVersions : {true, false}) {
    // With isShenHe set the update does not ask for the version file, so both ways to the repair
    // are covered.
    ClientConfigs::Instance().isShenHe = !asksForVersions;
    Files::Write(game.DataPathOf("Game.scene"), "of a release that the server has taken back");
    Files::Write(stray, "likewise");
    // The first Init finds the damaged file, fails and requests the repair; the second starts from
    // the package, which lets Run carry the repair out.
    ASSERT_FALSE(ResourceManager::Instance().Init());
    ASSERT_TRUE(ResourceManager::Instance().Init());
    Run();
    ASSERT_EQ(states.back(), 15);
    // Confirms the restart, with which the repair ends.
    retry();
    EXPECT_TRUE(ResourceManager::Instance().Init()) << "the next start is no repair";
    EXPECT_FALSE(Files::Exists(stray));
  }
}

TEST_F(SelfUpdate, GivesUpAtTheThirdRepairInARow) {
  // Repairs one and two restart the client and the third quits instead. The flag is set anew in
  // each round because the count rises only for restarts that a repair asks for.
  for (int repair = 1; repair <= 3; ++repair) {
    Settings::SetInt("FIX_GAME_CLIENT", 1);
    SelfUpdateManager::Instance().RestartClient();
    ASSERT_TRUE(Installation::Until([&] { return restarts == repair || Device::quit; }));
    EXPECT_EQ(Device::quit, repair == 3);
  }
  // Giving up clears both the flag and the counter, so a later start is an ordinary one.
  EXPECT_EQ(Settings::GetInt("FIX_GAME_CLIENT") + Settings::GetInt("FIX_GAME_CLIENT_TIMES"), 0);
}

TEST_F(SelfUpdate, AFailedStepEndsTheUpdateAndARetryRestartsIt) {
  ExpectErrors("out of tune");
  // The working hook is put aside while one that throws replaces it; the exception must arrive as
  // a failure code and not leave the update.
  auto sound = std::exchange(HostCallLuaFunctions::SetClientConfigs,
                             [](std::string) -> std::string { throw std::runtime_error("out of tune"); });
  Run();
  // Resetting the code to -1 matters before each retry, as WaitForEnd would otherwise return at
  // once with the old failure.
  EXPECT_EQ(std::exchange(failure, -1), SelfUpdateManager::kError);
  HostCallLuaFunctions::SetClientConfigs = sound;
  retry();
  EXPECT_TRUE(WaitForEnd());
  // The record is not cleared between the attempts, so it shows the failed run and then the retry
  // beginning again at 0.
  EXPECT_EQ(states, States({0, 1, 2, 0, 1, 2, 3, 17}));
}

TEST_F(SelfUpdate, ARetryInstallsANewerRelease) {
  ExpectErrors("download file", "crc not match");
  // Publishes a release in which only the text of A differs from the current one.
  auto release = [&](const std::string& text) {
    auto assets = game.released;
    assets["A.txt"] = text;
    game.Release(assets);
  };
  for (auto state : {DownloadResourceList, DownloadServerResource}) {
    release("early");
    // The release changes just as the chosen state is reported, after the version file was read.
    // What is then downloaded no longer matches the expected checksum, so a retry succeeds only if
    // it reads the version again.
    overtakes = [&, state](UpdateState shown) {
      if (shown == state) release(NameOf(state));
    };
    Run();
    EXPECT_EQ(std::exchange(failure, -1), 0);
    overtakes = nullptr;
    retry();
    EXPECT_TRUE(WaitForEnd());
    EXPECT_EQ(std::pair(states.back(), failure), std::pair(17, -1)) << NameOf(state);
  }
}

TEST_F(SelfUpdate, AbortsFilesLargerThanExpected) {
  ExpectErrors("download file", "larger than expected");
  auto assets = game.released;
  assets["A.txt"] = "changed";
  game.Release(assets);
  // These are 2 MiB, about 21 seconds at the rate set below, so the run has to stop as soon as the
  // size is exceeded.
  const std::string flood(2 << 20, ' ');
  for (auto [name, state] : {std::pair(Common::ResourceKey("A.txt") + ".ab", 8), {"newversion.txt", 3}}) {
    Files::Write((game.folder / "server/Android" / name).string(), flood);
    game.server.faults.bytesPerSecond = 100000;  // downloading all of it would exceed the test's time
    Run();
    EXPECT_EQ(std::pair(states.back(), failure), std::pair(state, 0)) << name;
  }
}

TEST_F(SelfUpdate, RepairsOnlyDamagedFiles) {
  auto assets = game.released;
  assets["A.txt"] = assets["B.txt"] = "changed";
  game.Release(assets);
  Run();
  Files::Write(game.DataPathOf("A.txt"), "damaged");
  game.server.ForgetTransfers();
  Settings::SetInt("FIX_GAME_CLIENT", 1);
  states.clear();
  ended = false;
  // Enters the check of local files directly, without Start, and so uses the callbacks that the
  // earlier Run handed over.
  SelfUpdateManager::Instance().ChangeCurrentUpdateState(CheckLoacalResource, true);
  EXPECT_TRUE(WaitForEnd());
  EXPECT_EQ(states, States({5, 8, 15}));
  // B is intact and is not fetched again.
  EXPECT_EQ(game.server.Transfers().size(), 1u);
  EXPECT_EQ(AssetText("A.txt"), "changed");
}

TEST_F(SelfUpdate, AMaliciousFileListHarmsNoOtherFiles) {
  ExpectErrors("download file", "404", "a file that cannot be");
  Files::Write(Device::persistentPath + "/mine.txt", "mine");
  Common::NewResourceDatas list;
  auto add = [&](std::string key, std::string suffix, int from, int to, int size) {
    auto entry = list.resources.emplace_back(std::make_shared<Common::NewResourceData>());
    entry->key = key;
    entry->suffix = suffix;
    // This is the true checksum of mine.txt, so the checksum alone would not turn the entry down;
    // its name or range has to.
    entry->crc = Crc32("mine");
    entry->startpos = from;
    entry->endpos = to;
    entry->size = size;
    entry->bigfile = true;
    entry->rootname = "../../mine.txt";
    entry->depends = {key, key};
    entry->path = "../../mine.txt";
  };
  add("../mine", ".txt", 0, 4, 1);
  add(std::string(31, 'a') + "/", "", 0, 4, 1);
  add(Common::ResourceKey("a"), "/../../../mine.txt", 0, 4, 1);
  // The ranges are negative, reversed, far too long or empty. The one from INT32_MIN to INT32_MAX
  // has a length that does not fit in 32 bits.
  for (auto [from, to] : {std::pair(-5, 4), {4, -5}, {0, INT32_MAX}, {INT32_MIN, INT32_MAX}, {7, 7}})
    add(Common::ResourceKey(std::to_string(from) + std::to_string(to)), "", from, to, from);
  std::string bytes = list.Encode();
  // The checksum is right and is taken over the unpacked list, so the list itself is accepted and
  // its entries are really reached.
  game.server.Answers("/Android/newversion.txt", [=](auto&) {
    return HttpServer::Answer{"18.1 " + std::to_string(Crc32(bytes)) + " 1"};
  });
  game.server.Answers("/Android/NewResourceList.ab",
                      [=](auto&) { return HttpServer::Answer{Lzma::Pack(bytes)}; });
  // Each download type must refuse the entries in the same way.
  for (int type : {0, 1, 2, 3}) {
    Settings::SetInt("DOWNlOAD_TYPE", type);
    Run();
    EXPECT_EQ(failure, 0) << type;
  }
  // The type is a static member and would carry over into later tests.
  Qm::Downloader::downloadType = 0;
  EXPECT_EQ(Files::List(Device::persistentPath),
            std::vector<std::string>({"NewResourceList.ab", "mine.txt"}));
  EXPECT_EQ(Files::Read(Device::persistentPath + "/mine.txt"), "mine");
  for (auto& entry : std::filesystem::recursive_directory_iterator(ResourceManager::DataPath))
    EXPECT_TRUE(entry.is_directory() || entry.path().filename() == "NewResourceList.ab") << entry.path();
}

TEST_F(SelfUpdate, ChecksTheVersionFile) {
  std::string crc = std::to_string(Crc32OfFile(ResourceManager::DataPath + "NewResourceList.ab").value());
  struct Case {
    std::string text;
    int state, failure;
  };
  // A higher number after the point needs no new package, so 18.5 finishes. A doubled space fails
  // like an empty text with code 1, a version that is no number gives 2, and a negative checksum
  // or one with trailing letters gives 3.
  for (auto& [text, state, code] : {Case{"18.5 " + crc + " 1.0", 17, -1},
                                    {"18.1  " + crc + " 1.0", 3, 1},
                                    {"new " + crc + " 1.0", 3, 2},
                                    {"18.1 -5 1.0", 3, 3},
                                    {"18.1 5x 1.0", 3, 3},
                                    {"", 3, 1}}) {
    game.server.Answers("/Android/newversion.txt", [text](auto&) { return HttpServer::Answer{text}; });
    Run();
    EXPECT_EQ(states.back(), state) << text;
    EXPECT_EQ(failure, code) << text;
  }
  // The server's last answer is empty, yet the run finishes, because state 3 is left out
  // altogether.
  ClientConfigs::Instance().isShenHe = true;
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 17}));
  ClientConfigs::Instance().isShenHe = false;
}

TEST_F(SelfUpdate, TrustsARemoteHttpServerOnlyIfThePlayerChoseIt) {
  ExpectErrors("https only");
  // Plain HTTP is accepted from the game's own server on this machine, while this second loopback
  // address counts as remote.
  HttpServer other(0, "127.0.0.2");
  other.Answers("/gateway.txt", [](auto&) { return HttpServer::Answer{"here"}; });
  const std::string place = other.Url().substr(7);
  // In the second form the part before the @ is user information and the host is still the remote
  // one, so the check must look at the parsed host and not at how the address begins.
  for (auto& url : {"http://" + place, "http://127.0.0.1:80@" + place}) {
    Run(url);
    EXPECT_EQ(failure, 0) << url;
  }
  // The same server is accepted once the player's chosen gateway names it. The choice is static
  // and is cleared at the end.
  ClientConfigs::chosenGateway = other.Url() + "gateway.txt";
  Run(other.Url());
  EXPECT_EQ(failure, -1);
  ClientConfigs::chosenGateway.clear();
}

TEST_F(SelfUpdate, ResumesAfterTheNetworkWasLost) {
  auto assets = game.released;
  // Twenty files of 50000 bytes are 1000000 in all, about two seconds at the rate set below.
  for (int i = 0; i < 20; ++i)
    assets["Big" + std::to_string(i)] = std::string(50000, static_cast<char>('a' + i));
  game.Release(assets);
  Device::network = 0;
  Run();
  EXPECT_EQ(failure, 0);
  EXPECT_EQ(states, States({0}));
  Device::network = 1;
  game.server.faults.bytesPerSecond = 500000;
  Run();
  EXPECT_EQ(failure, -1);
  EXPECT_EQ(states.back(), 17);

  assets["Big0"] = std::string(400000, 'x');
  game.Release(assets);
  states.clear();
  ended = false;
  // Start is called directly because the test needs the progress callback, to which Run passes
  // null.
  SelfUpdateManager::Instance().Start(
      [this](auto step) {
        RecordStep(step);
        if (step->State == DownloadServerResource) Device::network = 1;
      },
      [lost = false](auto progress) mutable {
        // The exchange is reached only above 0.2 and returns false just once, so the network drops
        // a single time and can come back for the retry.
        if (progress->Progreess > 0.2f && !std::exchange(lost, true)) Device::network = 0;
      },
      [this](int code) { failure = code; });
  EXPECT_TRUE(WaitForEnd());
  EXPECT_EQ(failure, 1);
  Device::network = 1;
  failure = -1;
  game.server.faults.bytesPerSecond = 0;
  game.server.ForgetTransfers();
  retry();
  EXPECT_TRUE(WaitForEnd());
  EXPECT_EQ(states.back(), 17);
  // The full size shows that the interrupted file was completed and not left with a part missing
  // or doubled.
  EXPECT_EQ(AssetText("Big0").size(), 400000u);
}

TEST_F(SelfUpdate, InstallsANewVersionByPatchOrWhole) {
  ExpectErrors("patchs.txt", "404");
  auto old = game.folder / "game.apk", made = game.folder / "new.apk";
  auto assets = game.released;
  assets["A.txt"] = std::string(100000, 'n');
  game.Release(assets, {.version = "19.0"});
  game.packager->WritePackage(made);
  std::string whole = Build::Read(made);
  // Rebuilds the server's patch folder from nothing. With no older packages given, it offers the
  // whole package alone.
  auto offer = [&](std::vector<std::pair<std::string, std::filesystem::path>> older) {
    std::filesystem::remove_all(game.folder / "server/patch");
    Packager::WritePatches(game.folder / "server/patch", made, "19.0", "game", "festival", older);
  };
  std::string target = Device::persistentPath + "/19_game.apk";

  offer({{"18.1", old}});
  Run();
  // States 11 and 12 belong to the way by patch; without a patch, 13 takes their place and fetches
  // the whole package.
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 10, 11, 12, 14}));
  EXPECT_EQ(phone->installed, target);
  EXPECT_TRUE(Files::Read(target) == whole);
  Run();
  EXPECT_EQ(states, States({14})) << "the next start offers it again";
  // The stored package no longer matches its checksum, so the run must begin at 0 again instead of
  // offering it.
  Files::Write(target, "damaged");
  offer({});
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 10, 13, 14})) << "without a patch it comes whole";
  EXPECT_TRUE(Files::Read(target) == whole);
  Files::Delete(target);

  // A patch with a wrong result is not installed; the whole package follows.
  offer({{"18.1", old}});
  for (auto& entry : std::filesystem::directory_iterator(game.folder / "server/patch"))
    if (entry.path().extension() == ".patch")
      Build::Write(entry.path(), Packager::MakePatch(Build::Read(old), "other"));
  Run();
  EXPECT_EQ(failure, 100);
  failure = -1;
  retry();
  EXPECT_TRUE(WaitForEnd());
  // The retry goes on from 12 to 13 without repeating the earlier states.
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 10, 11, 12, 13, 14}));
  EXPECT_TRUE(Files::Read(target) == whole);

  Files::Write(Device::persistentPath + "/18_game.apk", "old");
  // A file with a higher number that the update did not download must be neither offered nor kept,
  // which is why the run starts at 0 and a single package remains.
  Files::Write(Device::persistentPath + "/99_planted.apk", "evil");
  Files::Delete(target);
  offer({});
  Run();
  EXPECT_EQ(states.front(), 0);
  EXPECT_EQ(Files::List(Device::persistentPath, ".apk"), std::vector<std::string>{"19_game.apk"});

  // Without this list the update can find no patch, and it falls back to the whole package instead
  // of failing.
  std::filesystem::remove(game.folder / "server/patch/patchs.txt");
  Files::Delete(target);
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 10, 13, 14}));
  Run();
  EXPECT_EQ(states, States({14})) << "the checksum of an earlier package says nothing about this one";
}

TEST_F(SelfUpdate, LeadsToTheStoreIfItCannotInstallANewVersion) {
  ExpectErrors("not a web address", "download file", "crc not match");
  auto made = game.folder / "new.apk";
  game.Release(game.released, {.version = "19.0"});
  game.packager->WritePackage(made);
  Packager::WritePatches(game.folder / "server/patch", made, "19.0", "game", "festival", {});
  // The whole package on the server no longer matches its published checksum, and there is no
  // patch, so state 13 fails and leads to 9, the store, with nothing installed.
  Build::Write(game.folder / "server/patch/_game.apk", "another package");
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 10, 13, 9}));
  EXPECT_EQ(phone->installed, "");
  // With updates in the game switched off, the way leads from 4 directly to the store and nothing
  // is downloaded.
  updatesInGame = false;
  Run();
  EXPECT_EQ(states, States({0, 1, 2, 3, 4, 9}));
}

TEST_F(SelfUpdate, ScriptsCanReplaceTheNetworkCheckAndThePatch) {
  auto made = game.folder / "new.apk";
  game.Release(game.released, {.version = "19.0"});
  game.packager->WritePackage(made);
  Packager::WritePatches(game.folder / "server/patch", made, "19.0", "game", "festival",
                         {{"18.1", game.folder / "game.apk"}});
  // The device reports no network, so the run gets beyond its first state only if the script's
  // answer is used instead.
  Device::network = 0;
  // The scripts must be running before the functions are replaced, and the replacements must exist
  // before Run.
  Script::Start(nullptr);
  Script::Run(
      "function NetworkHelper.GetNetWorkType() return 1 end "
      "function AndroidInstallApk.GreateNewApk() return 7 end",
      "test");
  Run();
  // The number that the script's patch function returns is passed on as the failure code.
  EXPECT_EQ(failure, 7);
  Script::Stop();
}
