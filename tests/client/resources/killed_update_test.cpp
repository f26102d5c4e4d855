// The client is killed in the middle of updates, again and again; the disk is full, the server goes away.
// Each next start must work, keep what has arrived, and in the end hold exactly what was released.
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>
#include <random>

#include "client/config/client_configs.hpp"
#include "client/core/lua_manager.hpp"
#include "client/resources/self_update_manager.hpp"
#include "client/resources/seven_zip_helper.hpp"
#include "tests/client/resources/installation.hpp"

using Common::ResourceManager;
using Common::UpdateState;

namespace {

constexpr int kGames = 4, kKills = 50;  // `kGames` clients run in parallel
// These are exit codes of the client process. The order matters, as a code above kInterrupted
// counts as a failure.
enum Ending { kUpdated = 0, kInterrupted = 1, kCannotStart = 3 };

pid_t Fork() {  // aborts on failure: killing pid -1 would kill all processes
  const pid_t child = fork();
  if (child < 0) abort();
  return child;
}

// Owns the folder and the server process. The folder's name is fixed before any client is forked,
// so each new client finds what the previous one left behind.
struct Game {
  std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("killed" + std::to_string(getpid()));
  std::map<std::string, std::string> assets;
  std::mt19937 chance{7};
  int port = 0;
  pid_t server = 0;

  Game() {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder / "data");
    SetLogSink([](LogLevel, std::string_view) {});
    for (const char* path : {"Game.scene", "Install/Unpackage/Lua.bin", "Install/Unpackage/Data.bin",
                             "UI/LD/Install/LaunchWindow.tmpl"})
      assets[path] = path;
    for (int i = 0; i < 60; ++i) assets["Song" + std::to_string(i)] = "first";
    // The first release becomes the installed package, so every later change has to come as an
    // update.
    Release().WritePackage(folder / "game.apk");
    StartServer();
  }
  ~Game() {
    StopServer();
    std::filesystem::remove_all(folder);
  }

  Packager Release() {
    Packager packager({});
    for (auto& [path, bytes] : assets) packager.Add(path, bytes);
    packager.WriteServerFiles(folder / "server");
    return packager;
  }
  void ReleaseChanges() {
    // Songs change every time, other files with a chance of one in four. The new content is 1000
    // to 60999 copies of one byte.
    for (auto& [path, bytes] : assets)
      if (path.starts_with("Song") || chance() % 4 == 0)
        bytes = std::string(1000 + chance() % 60000, static_cast<char>(chance()));
    Release();
  }

  void Serve(int ready) {
    HttpServer http(0);  // any free port: another program may have taken the previous server's port
    http.ServeFolder("/", (folder / "server").string());
    http.Answers("/gateway.txt", [](auto&) { return HttpServer::Answer{"here"}; });
    http.Answers("/asked", [&](auto&) {  // returns the transfers since the last request
      std::string all;
      for (auto& transfer : http.Transfers()) all += transfer.path + "\n";
      http.ForgetTransfers();
      return HttpServer::Answer{all};
    });
    int bound = http.Port();
    // Sends the port only once the answers are set up, so the parent can't ask too early. The
    // server then lives until it is killed.
    if (write(ready, &bound, sizeof bound) != sizeof bound) return;
    for (;;) pause();
  }
  void StartServer() {
    int ready[2];
    if (pipe(ready)) abort();
    const pid_t child = Fork();
    if (!child) {
      // The kernel kills the server when the process that started it dies, so a failed run leaves
      // none behind.
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      try {
        Serve(ready[1]);
      } catch (...) {
      }
      _exit(1);  // returning would run ~Game, which may kill the process group
    }
    server = child;
    // With its own writing end closed, the parent's read ends if the server dies before it has
    // sent the port, instead of waiting forever.
    close(ready[1]);
    if (read(ready[0], &port, sizeof port) != sizeof port) abort();
    close(ready[0]);
  }
  void StopServer() {
    kill(server, SIGKILL);
    waitpid(server, nullptr, 0);
  }
  std::string Url() const { return "http://127.0.0.1:" + std::to_string(port) + "/"; }

  // One run of the client, from its start to the end of the update.
  int RunClient() {
    Device::persistentPath = (folder / "data").string();
    Device::dataPath = (folder / "game.apk").string();
    Settings::Open((folder / "settings").string());
    auto& manager = ResourceManager::Instance();
    // A start may fail once after a kill, but the second attempt must work.
    if (!manager.Init() && !manager.Init()) return kCannotStart;
    auto& configs = ClientConfigs::Instance();
    configs.gateways = Url() + "gateway.txt";
    configs.resourceUrl = configs.resourceUrl2 = Url();
    int ending = -1;
    // The client's question is answered from the loop below, not inside the callback. It is
    // cleared before the call, so that the call may set the next one.
    VoidCallBack next;
    Common::SelfUpdateManager::Instance().Start(
        [&](auto step) {
          bool done = step->State == UpdateState::UpdateFinish || step->State == UpdateState::RestartClient;
          if (done)
            ending = kUpdated;
          else if (step->showTip)
            next = step->CallBack;
        },
        nullptr, [&](int) { ending = kInterrupted; });
    while (ending < 0) {
      if (next) std::exchange(next, nullptr)();
      World::Frame(0.01);
      TimerManager::Instance().Update();
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    if (Settings::GetInt("FIX_GAME_CLIENT")) Common::SelfUpdateManager::Instance().ClearFixGameClientRecord();
    Settings::Save();
    return ending;
  }

  // Returns the files that match the release, by server name.
  std::set<std::string> UpToDateFiles() {
    std::set<std::string> finished;
    for (auto& file : std::filesystem::recursive_directory_iterator(folder / "data/files")) {
      auto released = folder / "server/Android" / file.path().filename();
      // The list is left out because the server's copy is compressed and would never match;
      // FindFault compares it. The names take the form of request paths, so they can be looked up
      // among the server's transfers.
      if (file.path().filename() != "NewResourceList.ab" && file.is_regular_file() &&
          std::filesystem::exists(released) &&
          Files::Read(file.path().string()) == Files::Read(released.string()))
        finished.insert("/Android/" + file.path().filename().string());
    }
    return finished;
  }
  std::string FindFault() {
    auto list = Files::Read((folder / "data/files/NewResourceList.ab").string()).value_or("");
    auto packed = Files::Read((folder / "server/Android/NewResourceList.ab").string()).value_or("");
    // Checks the list first, since the songs are then looked up in it. An empty result means no
    // fault.
    if (SevenZipHelper::DecompressBuffer(Bytes(packed)) != Bytes(list)) return "the list is not the server's";
    auto finished = UpToDateFiles();
    auto table = Common::ResourceTable::Read(list);
    for (auto& entry : table->GetUnits())
      if (entry->path.starts_with("Song") && !finished.contains("/Android/" + entry->key + ".ab"))
        return entry->path + " is missing";
    return {};
  }
};

int KillUpdates(unsigned seed) {
  Game game;
  game.chance.seed(seed);
  game.ReleaseChanges();
  // Limits the random moment of the kill. It grows by 2 percent with each kill, from 50000 to
  // 51000 at first, so that kills also reach the late steps of an update, and is set to the
  // measured time once an update gets through.
  std::uint32_t longest = 50000;  // longest update so far, in microseconds
  for (int kills = 0, runs = 0; kills < kKills; ++runs) {
    auto start = std::chrono::steady_clock::now();
    // Runs 22, 45 and so on get a full disk, runs 28, 57 and so on lose the server. The client is
    // not killed in these and has to end by itself.
    bool isFull = runs % 23 == 22, loses = runs % 29 == 28;
    std::filesystem::create_directories(game.folder / "data/files");
    // Taken before the client starts: what is complete now must not be fetched again in this run.
    auto finished = game.UpToDateFiles();
    pid_t client = Fork();
    if (!client) {
      if (isFull) {
        // Without this the signal would end the client. Ignored, it makes a write beyond 15000
        // bytes fail with an error, much as on a full disk. The limit applies to the child alone.
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit most{15000, 15000};
        setrlimit(RLIMIT_FSIZE, &most);
      }
      _exit(game.RunClient());
    }
    std::this_thread::sleep_for(std::chrono::microseconds(game.chance() % longest));
    if (loses)
      game.StopServer();
    else if (!isFull)
      kill(client, SIGKILL);
    int status = 0;
    waitpid(client, &status, 0);
    if (loses) game.StartServer();
    // The client may have ended before the signal came, so only real kills count.
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL)
      ++kills, longest += longest / 50;
    else if (!WIFEXITED(status) || WEXITSTATUS(status) > kInterrupted)
      return std::fprintf(stderr, "run %d ended with %d\n", runs, status), 1;
    std::string asked = HttpStream(HttpRequest::Get(game.Url() + "asked")).ReadAll();
    for (auto path : Split(asked, '\n'))
      if (finished.contains(std::string(path)))
        return std::fprintf(stderr, "run %d fetched %s again\n", runs, std::string(path).c_str()), 1;
    // A full disk may leave files out, so such a run is not compared with the release.
    if (WIFEXITED(status) && WEXITSTATUS(status) == kUpdated && !isFull) {
      if (auto wrong = game.FindFault(); !wrong.empty())
        return std::fprintf(stderr, "run %d: %s\n", runs, wrong.c_str()), 1;
      auto took = std::chrono::steady_clock::now() - start;
      longest =
          static_cast<std::uint32_t>(std::chrono::duration_cast<std::chrono::microseconds>(took).count());
      game.ReleaseChanges();
    }
  }
  // The last run is left alone and must end as updated, with nothing missing.
  pid_t client = Fork();
  if (!client) _exit(game.RunClient());
  int status = 0;
  waitpid(client, &status, 0);
  std::fprintf(stderr, "%s\n", game.FindFault().c_str());
  return status || !game.FindFault().empty();
}

int KillUpdatesInParallel() {
  std::vector<pid_t> games;
  for (unsigned i = 0; i < kGames; ++i) {
    games.push_back(Fork());
    // Each child builds its own Game, whose folder carries the child's process id, so the games
    // don't meet. The seed makes the random choices differ.
    if (!games.back()) _exit(KillUpdates(i));
  }
  int failed = 0;
  for (pid_t game : games) {
    int status = 0;
    waitpid(game, &status, 0);
    failed += status != 0;
  }
  return failed;
}

}  // namespace

TEST(KilledUpdateDeathTest, LosesNothing) {
  // Set before the death test starts its new process, which reads the options at its start.
  setenv("ASAN_OPTIONS", "detect_leaks=0:quarantine_size_mb=1", 1);  // small processes fork faster
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // runs in a new process, without other tests' threads
  EXPECT_EXIT(_exit(KillUpdatesInParallel()), testing::ExitedWithCode(0), "");
}
