#include <unistd.h>

#include "benchmarks/bench.hpp"
#include "benchmarks/client/slow_frame.hpp"
#include "tools/journey/claw_player.hpp"
#include "tools/live/live_game.hpp"

// Returns the 99th percentile of frame times while the claw machine grabs a toy.
BENCH(claw_frame, "ms") {
  const auto home = std::filesystem::temp_directory_path() / Format("claw_bench_{0}", getpid());
  double slowest = 0;
  {
    LiveGame game({.home = home});
    game.Open("WaWaJiWindow");
    ClawPlayer::AimAt(game, 9);
    game.Tap("WaWaJiWindow/BottomRight/Grab");
    slowest = SlowFrame(game, [] { return ClawPlayer::Machine().isAnimPlaying; });
  }
  std::filesystem::remove_all(home);
  Time::UseSystemClock();
  return slowest;
}
