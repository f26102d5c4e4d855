// Tests the program game_server as a process of its own.
#include <gtest/gtest.h>
#include <httplib.h>

#include <csignal>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/voice.hpp"
#include "engine/device/device.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;

// Starts the built game_server through a shell and follows it by the text it prints and the status
// it exits with. Its first line of output is the process number, which the constructor takes, so
// that tests see only the program's own lines. `Port` expects the line with the address to come
// next, and `Wait` reads to the end and collects the status. The tests use this for what needs a
// real process: options, file limits, printed addresses and sudden death.
class Program {
 public:
  explicit Program(const std::string& options, const std::string& before = "") {
    // The program is expected in the same folder as the running test, whatever the working
    // directory is.
    auto path = std::filesystem::read_symlink("/proc/self/exe").replace_filename("game_server");
    if (!std::filesystem::exists(path)) throw std::runtime_error("build the target game_server first");
    // `exec` replaces the shell with the program, so the number printed by `echo $$` is the
    // program's own and can be killed. Commands in `before`, such as a limit, run first in the
    // same shell and stay in force.
    output = popen(Format("{2} echo $$; exec '{0}' {1} 2>&1", path.string(), options, before).c_str(), "r");
    process = std::stoi(NextLine());
  }
  // After `Wait`, `output` is null and nothing is killed, since the process number may belong to
  // another process by then.
  ~Program() {
    if (output) kill(process, SIGKILL), Wait();
  }
  // An empty string means the end of the output, as a blank line still has its line break. Lines
  // of 400 characters or more come in pieces.
  std::string NextLine() {
    char line[400] = {};
    return std::fgets(line, sizeof(line), output) ? line : "";
  }
  int Port() {
    const std::string line = NextLine();
    if (line.find("listens on") == line.npos) throw std::runtime_error("instead: " + line);
    return std::stoi(line.substr(line.find(':') + 1));
  }
  // Reads until the program closes its output, so it blocks for as long as the program runs.
  // Clearing `output` keeps the destructor from closing it twice.
  int Wait() {
    while (!NextLine().empty()) {
    }
    const int status = pclose(std::exchange(output, nullptr));
    return WEXITSTATUS(status);
  }

 private:
  FILE* output = nullptr;
  pid_t process = 0;
};

// Port 0 lets the system choose free ports. Servers started with the same options share one
// database file.
std::string NewTownOptions() {
  return "--port 0 --http 0 --voice 0 --database " + Device::persistentPath + "/server.db";
}

TEST(ServerProgram, ExplainsItsOptionsAndRefusesOthers) {
  // Status 2 stands for options that cannot be understood, and 1 for well-formed ones whose value
  // turns out to be unusable.
  const std::tuple<const char*, const char*, int> cases[] = {
      {"--help", "game_server", 0},
      {"--colour red", "--colour", 2},
      {"--port 0 --database", "needs a value", 2},
      {"--port many", "no port", 2},
      {"--from-one-address 0", "no number", 2},
      {"--files /nowhere", "/nowhere", 1},
      {"--address 192.168.1", "no address", 1},
      {"--address 0.0.0.0", "no address", 1},
  };
  for (auto [options, says, status] : cases) {
    Program program(options);
    EXPECT_NE(program.NextLine().find(says), std::string::npos) << options;
    EXPECT_EQ(program.Wait(), status) << options;
  }
}

TEST(ServerProgram, ExitsWhenItCannotPrintItsAddress) {
  // Every write to /dev/full fails as on a full disk. The redirection applies only to the program,
  // so the process number still gets through.
  EXPECT_EQ(Program(NewTownOptions() + " >/dev/full").Wait(), 1);
}

TEST(ServerProgram, AcceptsManyConnectionsDespiteALowFileLimit) {
  // `-S` lowers just the soft limit, which a process may raise again by itself. 90 connections
  // cannot fit into 64 descriptors otherwise.
  Program program(NewTownOptions(), "ulimit -Sn 64;");
  const int port = program.Port();
  std::deque<RawConnection> friends;
  // A connection can succeed while it still waits in the system's queue, so each one also asks for
  // a reply. A deque is needed because connections can't be copied or moved.
  for (int i = 0; i < 90; ++i) friends.emplace_back(port).Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
}

// The operator, players at home and players on the internet connect to different hosts.
TEST(ServerProgram, GivesEachClientTheHostThatItConnectedTo) {
  Program program(NewTownOptions() + " --address 203.0.113.7");
  const std::string start = program.NextLine(), place = "http://203.0.113.7:";
  const int port = std::stoi(start.substr(start.find("203.0.113.7:") + 12));
  const int web = std::stoi(start.substr(start.find(place) + place.size()));
  httplib::Client browser("127.0.0.1", web);
  int device = 1 << 30;
  for (const std::string host : {"127.0.0.1", "192.168.1.5", "203.0.113.7", "town.example"}) {
    const std::string gateway = browser.Get("/gateway.txt", {{"Host", Format("{0}:{1}", host, web)}})->body;
    EXPECT_NE(gateway.find("server_ips = " + host + "\n"), gateway.npos) << gateway;
    // Every link in the file must begin with the host and port that the browser named.
    for (auto at = gateway.find("http://"); at != gateway.npos; at = gateway.find("http://", at + 1))
      EXPECT_EQ(gateway.find(Format("http://{0}:{1}/", host, web), at), at) << gateway.substr(at, 40);

    RawConnection line(port);
    // The line itself always runs to this machine; the host is only told at sign-in, so it must be
    // set before that. A new device number gives each round a guest of its own.
    line.host = host;
    line.EnterAsGuest(1, Format("a phone with the number {0}", ++device));
    EXPECT_EQ((line.Ask<CS_PacketGetPhpSvrInfoRes, CS_PacketGetPhpSvrInfoReq>()->ip), host);
    EXPECT_EQ((line.Ask<CS_PacketRoomGetUdpAddrRes, CS_PacketRoomGetUdpAddrReq>()->ip), host);
  }
}

TEST(ServerProgram, ConfirmedChangesSurviveAKill) {
  const std::string options = NewTownOptions();
  constexpr int kChanges = 20, kFirst = 1000;  // `kFirst` is higher than any real guide unit's number
  std::vector<int> confirmed;
  for (int life = 0; life < 3; ++life) {
    auto program = std::make_unique<Program>(options);
    RawConnection line(program->Port());
    if (life == 1) EXPECT_EQ(Program(options).Wait(), 1) << "a second server on the same file";
    line.EnterAsGuest();
    // The guest signs in with the same device in each life and so gets the same account. The list
    // is empty in life 0, and must hold 1000 to 1019 in life 1.
    EXPECT_EQ((line.Ask<CS_PacketIntroInfoRes, CS_PacketIntroInfoReq>()->introlist), confirmed);
    for (int i = 0; i < kChanges; ++i)
      line.Ask<CS_PacketIntroUpdateRes, CS_PacketIntroUpdateReq>(
          [&](auto& request) { request.intro = confirmed.emplace_back(kFirst + life * kChanges + i); });
    program = nullptr;  // kills the server while the client is connected
  }
}

}  // namespace
