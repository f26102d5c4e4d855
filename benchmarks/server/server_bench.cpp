#include "benchmarks/bench.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/player/players.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;

// Returns the mean time from a request to put on or take off a shirt until its answer, over TCP, on a server
// with `accounts` accounts in its database file. Fastest of 5 rounds.
double SecondsOfAChangeOfClothes(int accounts) {
  // Keeps the database in memory: on a disk, SQLite's checkpoints would wait for other programs.
  const std::filesystem::path folder = Format("/dev/shm/server_bench_{0}", getpid());
  double seconds = 0;
  {
    GameServer server({.database = folder / "server.db"});
    for (int number = 1; number < accounts; ++number)
      server.Do([&] {
        Session away(server, nullptr);
        away.usersn = server.accounts.Add(Format("player{0}", number));
        Server::Players::Make(away, Format("Nick{0}", number));
      });
    RawConnection line(server.Port());
    line.EnterAsGuest();
    line.Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>([](auto& request) {
      request.nick = "Juno";
      request.gender = GENDER::GENDER_FEMALE;
    });
    constexpr int kChanges = 200, kShirt = 20420;
    bool worn = false;
    auto change = [&] {
      auto answer = line.Ask<CS_PacketItemEquipRes, CS_PacketItemEquipReq>([&](auto& request) {
        request.itemcode = kShirt;
        request.inuse = worn = !worn;
      });
      if (answer->res != ret_error_code::ERROR_NONE) throw std::runtime_error("the change was refused");
    };
    seconds = Nanoseconds(change, kChanges) / 1e9;
  }
  std::filesystem::remove_all(folder);
  return seconds;
}

}  // namespace

// Measures the mean time of a change of clothes, with 10 accounts on the server.
BENCH(server_change, "ms") { return 1000 * SecondsOfAChangeOfClothes(10); }
// Compares a change of clothes with 10,000 accounts on the server to one with 10 accounts.
BENCH(server_change_growth, "x") { return SecondsOfAChangeOfClothes(10'000) / SecondsOfAChangeOfClothes(10); }
