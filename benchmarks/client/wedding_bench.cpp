#include <unistd.h>

#include "benchmarks/bench.hpp"
#include "benchmarks/client/slow_frame.hpp"
#include "server/player/players.hpp"
#include "tools/live/wedding_day.hpp"

// Returns the 99th percentile of frame times during a wedding at night with all seats taken.
BENCH(wedding_frame, "ms") {
  const auto home = std::filesystem::temp_directory_path() / Format("wedding_bench_{0}", getpid());
  double slowest = 0;
  {
    LiveGame game({.home = home});
    int partner = 0;
    game.server.Do([&] { partner = Server::Players::Find(game.server, "Theolo"); });
    WeddingDay::Engage(game, partner);
    WeddingDay::OpenGarden(game, Qm::ROOMKIND::ROOMKIND_VIP_WEDDING);
    WeddingDay::CallGuests(game);
    WeddingDay::Begin(game);
    slowest = SlowFrame(game, [&] { return game.Sees("WeddingMarchWindow"); });
  }
  std::filesystem::remove_all(home);
  Time::UseSystemClock();
  return slowest;
}
