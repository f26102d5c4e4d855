// Tests ./play in a folder with spaces and brackets in its name, with a tiny build, a game that only prints
// its arguments, and the real server.
#include <gtest/gtest.h>
#include <httplib.h>
#include <poll.h>

#include <csignal>

#include "engine/base/text.hpp"
#include "engine/device/files.hpp"

namespace fs = std::filesystem;

namespace {

// Runs ./play during its lifetime.
class RunningPlay {
 public:
  // The shell prints its process id and is then replaced through `exec`, so that id belongs to
  // ./play itself and End signals the right process. `settings` follows the defaults: an
  // assignment there overrides DISPLAY=:0, and a command such as prlimit runs ./play as its
  // argument.
  explicit RunningPlay(const fs::path& folder, const std::string& settings = "") {
    const std::string command = Format(
        "cd '{0}' && echo $$ && exec env --default-signal=INT -u JOIN -u HOST -u JOURNEY DISPLAY=:0 "
        "ASAN_OPTIONS=detect_leaks=0 {1} ./play 2>&1",
        folder.string(), settings);
    output = popen(command.c_str(), "r");
    // The first line is the process id. It is read here, so it never gets into `said`.
    process = std::stoi(NextLine());
  }
  RunningPlay(const RunningPlay&) = delete;
  // Does nothing more if End was called before. A temporary RunningPlay therefore ends its town at
  // the end of the statement.
  ~RunningPlay() { End(SIGTERM); }
  // Signal 0 sends nothing, so End(0) only waits until the program ends by itself.
  int End(int signal) {  // sends `signal`, and returns the exit status
    if (!output) return 0;
    kill(process, signal);
    // `pclose` waits for the process, so after this call ./play has ended. `output` is null from
    // then on, which makes a second call harmless.
    return pclose(std::exchange(output, nullptr));
  }
  // Reads up to a line with `words`, and returns the line's rest.
  std::string ReadAfter(const std::string& words) {
    // A blank line still has its line break, so an empty string can only mean the end or a
    // timeout. Lines are consumed: the next call goes on after the line found here, while `said`
    // keeps all of them for later checks.
    for (std::string line = NextLine(); !line.empty(); line = NextLine()) {
      said += line;
      if (auto at = line.find(words); at != line.npos) return line.substr(at + words.size());
    }
    ADD_FAILURE() << "no \"" << words << "\" in:\n" << said;
    return "";
  }
  std::string said;

 private:
  std::string NextLine() {  // returns "" at the output's end, or after a timeout
    constexpr int kMilliseconds = 120'000;
    std::string line;
    pollfd ready{fileno(output), POLLIN, 0};
    // Reads single bytes past the buffer of FILE, because `poll` cannot see what such a buffer
    // already holds. The time limit applies to each byte, not to the line. If the output ends
    // within a line, that part is returned without a line break.
    for (char c; !line.ends_with('\n') && poll(&ready, 1, kMilliseconds) > 0 && read(ready.fd, &c, 1) == 1;)
      line += c;
    return line;
  }
  FILE* output = nullptr;
  pid_t process = 0;
};

// The tests share one folder and its build, so that the programs need not be built for each.
// Players' files are deleted after each test.
class PlayScript : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // The process id keeps test programs that run at the same time apart.
    folder = fs::path(testing::TempDir()) / Format("a town ({0})", getpid());
    // Takes the server that lies beside this test program, wherever the build folder is.
    auto server = fs::read_symlink("/proc/self/exe").replace_filename("game_server");
    ASSERT_TRUE(fs::exists(server)) << "build the target game_server first";
    fs::remove_all(folder);
    fs::create_directories(folder / "build/play");
    fs::create_directories(folder / "client");
    fs::create_directories(folder / "tools");
    for (const char* part : {"cmake", "CMakePresets.json", "tools/protocol", "tools/town.sh"})
      fs::create_symlink(fs::absolute(part), folder / part);
    for (const char* part : {"play", "tools/setup.sh"})
      fs::copy(part, folder / part);  // copies, as these scripts find the folder by their own path
    Files::Write(folder / "tools/packages.txt", "cmake\n");
    Files::Write(folder / "empty.cpp", "");
    Files::Write(folder / "client/one.proto",
                 "syntax = \"proto2\";\npackage Qm;\nmessage One { optional int32 one = 1; }\n");
    Files::Write(folder / "CMakeLists.txt", R"(
cmake_minimum_required(VERSION 3.25)
project(town CXX)
set(CMAKE_CXX_STANDARD 20)
foreach(floor ground client server building journey live client_test_sources bench_sources)
  add_library(${floor} OBJECT EXCLUDE_FROM_ALL empty.cpp)
endforeach()
include(cmake/protocol.cmake)
foreach(program game game_server content_builder)
  add_custom_target(${program} DEPENDS protocol_headers)
endforeach()
)");
    fs::create_symlink(server, folder / "build/play/game_server");
    WriteProgram("content_builder", "[ -e build/content ] || ln -s '" +
                                        fs::absolute("build/content").string() + "' build/content");
    // The word "plays" is what GameArguments looks for. LASTS=0 lets the game end at once;
    // otherwise it stays for 600 seconds, longer than a test needs it.
    WriteProgram("game", "echo plays \"$@\"; exec sleep ${LASTS:-600}");
  }
  static void TearDownTestSuite() { fs::remove_all(folder); }
  void TearDown() override {  // deletes the players' files, but keeps the build
    Kill("");                 // kills all surviving processes
    for (const char* home : {"home", "home2", "build/home"}) fs::remove_all(folder / home);
  }
  // Kills the folder's processes named `name`, or all.
  static void Kill(std::string_view name) {
    // A process belongs to the folder if it works in it. For entries that are no process, or have
    // just ended, the link cannot be read; the result is empty and does not match, so only numbers
    // reach `stoi`.
    for (auto& process : fs::directory_iterator("/proc")) {
      std::error_code gone;
      if (fs::read_symlink(process.path() / "cwd", gone) != folder) continue;
      if (name.empty() || fs::read_symlink(process.path() / "exe", gone).filename() == name)
        kill(std::stoi(process.path().filename()), SIGKILL);
    }
  }
  // Replaces what `path` leads to. If that is a link, as for game_server, it must be moved away
  // first, or the real program would be overwritten.
  static void WriteProgram(const std::string& name, const std::string& does) {
    const fs::path path = folder / "build/play" / name;
    Files::Write(path, "#!/bin/bash\n" + does + "\n");
    fs::permissions(path, fs::perms::owner_all);
  }

  // Not constant, as one test moves the folder. Later tests and the final removal must then use
  // the new place.
  static inline fs::path folder;
};

// The arguments that the game got: the town's address, and the folder for the player's files there.
struct GameArguments {
  // Waits until the game has started, so tests also use it for that alone. The added 10 and 7 are
  // the lengths of "--gateway " and "--home ". The address ends at a space, but the folder at the
  // line's end, because its path contains spaces.
  explicit GameArguments(RunningPlay& start) {
    const auto words = start.ReadAfter("plays ");
    const auto address = words.find("--gateway ") + 10, place = words.find("--home ") + 7;
    gateway = words.substr(address, words.find(' ', address) - address);
    home = words.substr(place, words.find('\n') - place);
  }
  bool operator==(const GameArguments&) const = default;
  std::string gateway, home;
};

TEST_F(PlayScript, KeepsTheTownAfterAKillOrAMovedFolder) {
  // The temporary town has ended when this statement is done. The start below therefore finds a
  // town that was closed properly, and must neither change its address nor build anything.
  const GameArguments before(*std::make_unique<RunningPlay>(folder));
  auto start = std::make_unique<RunningPlay>(folder);
  EXPECT_EQ(GameArguments(*start), before);
  EXPECT_NE(start->said.find("no work to do"), std::string::npos) << start->said;

  // SIGKILL leaves ./play no chance to stop its server.
  start->End(SIGKILL);  // the server survives its ./play
  start = std::make_unique<RunningPlay>(folder);
  start->ReadAfter("takes it over");
  EXPECT_EQ(GameArguments(*start), before);
  // The town must have ended before its folder is moved.
  start = nullptr;

  const fs::path moved = folder.string() + " that moved";
  fs::rename(folder, moved);
  folder = moved;
  const GameArguments after(*std::make_unique<RunningPlay>(folder));
  EXPECT_EQ(after.gateway, before.gateway);
  // The path to the player's folder has changed with the move, so only its last part can be the
  // same.
  EXPECT_EQ(fs::path(after.home).filename(), fs::path(before.home).filename());
}

TEST_F(PlayScript, TwoStartsHaveSeparateTownsAndIdentities) {
  // Both run at the same time, so the second cannot use the home of the first.
  RunningPlay one(folder), other(folder);
  const GameArguments here(one), there(other);
  EXPECT_NE(here.gateway, there.gateway);
  const fs::path home = fs::path(here.home).parent_path();
  EXPECT_NE(home, fs::path(there.home).parent_path());

  // Only BgVolume may reach another town. The other values are out of range or share a line with
  // the player's key, which must not leave its own town.
  Files::Write(here.home + "/settings.json",
               "{\n  \"BgVolume\": 0.5,\n  \"MusicOffset\": 1e9,\n  \"MusicEffect\": -1,\n"
               "  \"MusicVolume\": 1, \"DEVICE_ID\": \"her key here\"\n}");
  // With the first town closed its home is free again, and the guest uses it. There it gets a
  // folder with the name that the other town has.
  one.End(SIGINT);
  RunningPlay guest(folder, "LASTS=0 JOIN=" + there.gateway);
  EXPECT_EQ(GameArguments(guest).home, home / fs::path(there.home).filename());
  EXPECT_EQ(Files::Read(home / fs::path(there.home).filename() / "settings.json"), "{  \"BgVolume\": 0.5}\n");
  EXPECT_EQ(guest.End(0), 0) << "it ends as its game does";

  // Without the home, the next start has to make the guest's folder anew.
  fs::remove_all(home);
  // As a friend's script may do.
  fs::create_directories(Files::Join(here.home, "settings.json/--expression=w written"));
  // Here settings.json is a folder, and the name inside it looks like an option that writes a
  // file. If the script passed it on to a tool as an option, the file `written` would appear.
  RunningPlay next(folder, "LASTS=0 JOIN=" + there.gateway);
  // Braces are needed: with parentheses this line would declare a variable named `next`.
  GameArguments{next};
  EXPECT_EQ(next.End(0), 0);
  EXPECT_FALSE(fs::exists(folder / "written")) << "a file's name is no option";
}

// Another town may give itself the id of hers.
TEST_F(PlayScript, DownloadedFilesStayInTheTownThatTheyComeFrom) {
  const std::string home = GameArguments(*std::make_unique<RunningPlay>(folder)).home;
  // Leaves files as a game would, among them a folder with the name gateway.txt, where a plain
  // file might be expected.
  auto download = [&] {
    for (auto* file :
         {"files/a.ab", "NewResourceList.ab", "9_game.apk", "museum/round.replay", "gateway.txt/a"})
      Files::Write(Files::Join(home, file), "x");
  };
  // Counts folders as well as files.
  auto count = [&] {
    return std::distance(fs::recursive_directory_iterator(home), fs::recursive_directory_iterator());
  };
  download();
  const auto all = count();
  // A second start of the same town must keep all that was downloaded.
  auto own = std::make_unique<RunningPlay>(folder);
  GameArguments{*own};
  EXPECT_EQ(count(), all);
  // The copied database gives the second town the same identity. As the first still runs, the next
  // start takes home2.
  fs::create_directory(folder / "home2");
  fs::copy(folder / "home/server.db", folder / "home2/server.db");
  RunningPlay other(folder);
  const std::string join = "JOIN=" + GameArguments(other).gateway;
  // Frees the first home for the starts below.
  own = nullptr;
  // First the player joins the other town, then returns to her own. Both use the same folder, so
  // each change of town must remove the downloads, and `download` puts new ones there in between.
  // The 2 entries that stay are museum and round.replay.
  for (const std::string& settings : {join, std::string()}) {
    RunningPlay start(folder, settings);
    EXPECT_EQ(GameArguments(start).home, home);
    EXPECT_EQ(count(), 2) << "only the recording and its folder are left, " << settings;
    download();
  }
}

TEST_F(PlayScript, ServesATownWithoutADisplay) {
  // The empty values override the DISPLAY that RunningPlay sets, so this start only serves and
  // prints the address for guests.
  RunningPlay start(folder, "DISPLAY= WAYLAND_DISPLAY= HOST=127.0.0.1");
  std::string gateway = start.ReadAfter("JOIN=");
  gateway.resize(gateway.find(' '));
  RunningPlay guest(folder, "LASTS=0 JOIN=" + gateway);
  EXPECT_EQ(GameArguments(guest).gateway, gateway);
  // Without a display one can serve a town but not join one.
  RunningPlay(folder, "DISPLAY= WAYLAND_DISPLAY= JOIN=" + gateway).ReadAfter("needs a display");
  start.End(SIGTERM);
  // End has waited for ./play, so the server must be gone by now and curl has to fail.
  EXPECT_NE(std::system(("curl -fs --noproxy '*' -o /dev/null " + gateway).c_str()), 0)
      << "its server ends, too";
}

TEST_F(PlayScript, RefusesALoginPageInPlaceOfAGame) {
  httplib::Server portal;
  // Answers each path successfully with a web page, as a network does that asks for a login first.
  portal.Get(".*",
             [](auto&, auto& answer) { answer.set_content("<html>Your room number?</html>", "text/html"); });
  // The port is bound before the thread starts, so the address is known and connections can
  // already queue.
  const std::string page = Format("http://127.0.0.1:{0}/gateway.txt", portal.bind_to_any_port("127.0.0.1"));
  std::thread serving([&] { portal.listen_after_bind(); });
  RunningPlay(folder, "JOIN=" + page).ReadAfter("No game answers at " + page);
  // `listen_after_bind` returns only after this, so `join` would otherwise wait forever.
  portal.stop();
  serving.join();
}

TEST_F(PlayScript, TellsTheOperatorWhatTheRouterMustForward) {
  RunningPlay start(folder, "HOST=203.0.113.7");
  const std::string ports = start.ReadAfter("TCP ");
  // Turns the sentence for the operator into the form of the file: "1, TCP 2, UDP 3" becomes "1 2
  // 3".
  EXPECT_EQ(Files::Read(folder / "home/ports"), Replace(Replace(ports, ", TCP", ""), ", UDP", ""));
  EXPECT_EQ(start.ReadAfter("JOIN=").find("http://203.0.113.7:"), 0u);
}

TEST_F(PlayScript, StartsWithSourceFilesDatedInTheFuture) {
  // Ninja gives up with "still dirty" if a source stays newer than the build files made from it.
  fs::last_write_time(folder / "CMakeLists.txt", fs::file_time_type::clock::now() + std::chrono::hours(48));
  RunningPlay start(folder);
  GameArguments{start};
  EXPECT_EQ(start.said.find("still dirty"), std::string::npos) << start.said;
}

TEST_F(PlayScript, DoesNotRebuildWhenStartedThroughALink) {
  const GameArguments before(*std::make_unique<RunningPlay>(folder));
  // Two ways to start: from a link to the folder, and from another folder that holds only a link
  // to the script. Both must find the real folder, or they would build again or open another town.
  const fs::path link = folder.string() + " link", desktop = folder.string() + " desktop";
  fs::create_directory_symlink(folder, link);
  fs::create_directory(desktop);
  fs::create_symlink(folder / "play", desktop / "play");
  for (const fs::path& from : {link, desktop}) {
    RunningPlay start(from);
    EXPECT_EQ(GameArguments(start), before);
    EXPECT_NE(start.said.find("no work to do"), std::string::npos) << start.said;
  }
  fs::remove(link);
  fs::remove_all(desktop);
}

TEST_F(PlayScript, WaitsWhileAnotherProgramInstallsPackages) {
  // Pretends that no package is installed, so the script has to install some.
  WriteProgram("dpkg-query", "exit 1");
  // Any user other than root, so that the script needs sudo.
  WriteProgram("id", "echo 1000");
  // Drops the variable, as sudo does with most of the environment. The script must therefore set
  // it behind sudo, not before.
  WriteProgram("sudo", "exec env -u DEBIAN_FRONTEND \"$@\"");
  // The first attempt finds the lock taken and fails with 100, and leaves the file `locked` as a
  // mark. Later attempts see the mark and succeed, so the script has to try again.
  WriteProgram("apt-get", R"([ "$DEBIAN_FRONTEND" ] || exit  # would ask where nobody sees it
[ -e locked ] || [ "$1" = --version ] && exit
touch locked
echo 'E: Could not get lock /var/lib/apt/lists/lock. It is held by process 7 (apt-get)' >&2
exit 100)");
  // The relative entry comes first, so the programs above hide the real ones.
  RunningPlay start(folder, "PATH=build/play:\"$PATH\"");
  start.ReadAfter("this one waits");
  GameArguments{start};
  for (const char* program : {"dpkg-query", "id", "sudo", "apt-get"})
    fs::remove(folder / "build/play" / program);
}

TEST_F(PlayScript, ACrashedServerRestartsOnTheSamePort) {
  httplib::Server other;  // occupies the port that the town used before
  const int taken = other.bind_to_any_port("127.0.0.1");
  fs::create_directory(folder / "home");
  // All three of the town's ports are taken, so it must choose others and then keep those when its
  // server restarts.
  Files::Write(folder / "home/ports", Format("{0} {0} {0}\n", taken));
  RunningPlay start(folder);
  const GameArguments before(start);
  const fs::path program = folder / "build/play/game_server", aside = folder / "aside";
  // In the first round the server is killed once. In the second its successor fails as well, and
  // only the one after that runs.
  for (bool diesAtOnceAgain : {false, true}) {
    if (diesAtOnceAgain) {
      // The rename moves the link away first; writing to it would overwrite the real server. The
      // script puts the link back before it fails.
      fs::rename(program, aside);
      WriteProgram("game_server", "mv aside build/play/game_server; exit 1");
    }
    Kill("game_server");
    start.ReadAfter("starts again");
    // Tries again for up to 60 times, since the restarted server may not listen yet.
    const std::string ask =
        "curl -fs --noproxy '*' -o /dev/null --retry 60 --retry-delay 1 --retry-connrefused ";
    EXPECT_EQ(std::system((ask + before.gateway).c_str()), 0);
  }
}

TEST_F(PlayScript, AFailedStartKeepsTheAddressForFriends) {
  const GameArguments before(*std::make_unique<RunningPlay>(folder));
  const fs::path database = folder / "home/server.db", aside = folder / "aside";
  fs::rename(database, aside);
  // Not a database, so the server cannot start, and ./play must report that without giving up the
  // town's ports.
  Files::Write(database, std::string(5000, 'x'));
  RunningPlay(folder).ReadAfter("not a database");
  fs::rename(aside, database);
  // Kept to compare with the log after the next start, which must add to it and not begin it anew.
  // A link now stands in its place, and the start has to write through it.
  const std::string log = *Files::Read(folder / "home/server.log");
  fs::rename(folder / "home/server.log", aside);
  fs::create_symlink(aside, folder / "home/server.log");
  const GameArguments after(*std::make_unique<RunningPlay>(folder));
  EXPECT_EQ(after, before);
  EXPECT_TRUE(Files::Read(folder / "home/server.log")->starts_with(log))
      << "what went wrong can still be read";
}

TEST_F(PlayScript, ReportsAFullDisk) {
  // The limit on file size makes writes fail beyond 2 MB, much like a full disk, without filling
  // one.
  RunningPlay(folder, "prlimit --fsize=2000000").ReadAfter("The disk is full");
  RunningPlay(folder, "prlimit --fsize=9000000")
      .ReadAfter("server.log. Is the disk full?");  // a new town's files exceed 9 MB
  fs::remove(folder / "home/server.log");
  // Each write to this device fails with the error for a full disk.
  fs::create_symlink("/dev/full", folder / "home/server.log");
  RunningPlay(folder).ReadAfter("Is the disk full?");

  // Simulates a failed build that deleted its incomplete files.
  fs::rename(folder / "build/play/content_builder", folder / "aside");
  // Fails once and restores the real program. What is left shows no lack of space, yet the script
  // must still name the cause.
  WriteProgram("content_builder", "mv aside build/play/content_builder; exit 1");
  RunningPlay(folder, "prlimit --fsize=100000000").ReadAfter("The disk is full");
}

TEST_F(PlayScript, ReportsADamagedRecord) {
  GameArguments{*std::make_unique<RunningPlay>(folder)};
  const std::string database = folder / "home/server.db";
  std::string bytes = *Files::Read(database);
  // The byte before the name is its length, 6. With 0 there the record no longer fits, while the
  // file remains a database. `at` throws if the name is not found, so no other byte is changed.
  bytes.at(bytes.find("\6Brunko")) = 0;
  Files::Write(database, bytes);
  RunningPlay(folder).ReadAfter("home/server.db is damaged: ");
}

TEST_F(PlayScript, AnOldTownIsMovedOutOfTheBuildFolder) {
  const GameArguments before(*std::make_unique<RunningPlay>(folder));
  // Rebuilds the older layout by hand from a town that has just run: database, player's folder and
  // log lie in build/home.
  const fs::path old = folder / "build/home";
  fs::create_directories(old);
  fs::rename(folder / "home/server.db", old / "server.db");
  fs::rename(before.home, old / "player");
  // Read before the home is deleted below. After that only the old log tells the port and the
  // address.
  const std::string ports = *Files::Read(folder / "home/ports");
  Files::Write(old / "server.log", Format("The game server listens on 127.0.0.1:{0}. Its gateway: {1}\n",
                                          ports.substr(0, ports.find(' ')), before.gateway));
  Files::Write(old / "player/museum/round.replay", "hers");
  fs::remove_all(folder / "home");
  const GameArguments after(*std::make_unique<RunningPlay>(folder));
  // Address and player's folder must be the same as before the move, so friends can still join.
  EXPECT_EQ(after, before);
  EXPECT_EQ(Files::Read(after.home + "/museum/round.replay"), "hers");
  EXPECT_FALSE(fs::exists(old / "server.db"));
}

}  // namespace
