#include <unistd.h>

#include <ctime>

#include "benchmarks/bench.hpp"
#include "tools/journey/claw_player.hpp"
#include "tools/live/live_game.hpp"

// The slowest frame in a hundred of a grab in a full machine, without the drawing: the main thread's own
// time.
BENCH(claw_frame, "ms") {
  auto milliseconds = [] {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
  };
  const auto home = std::filesystem::temp_directory_path() / Format("claw_bench_{0}", getpid());
  std::vector<double> frames;
  {
    LiveGame game({.home = home});
    game.Open("WaWaJiWindow");
    ClawPlayer::AimAt(game, 9);
    game.Tap("WaWaJiWindow/BottomRight/Grab");
    while (ClawPlayer::Machine().isAnimPlaying) {
      const double start = milliseconds();
      game.Frames(1);
      frames.push_back(milliseconds() - start);
    }
  }
  std::filesystem::remove_all(home);
  Time::Release();
  std::ranges::sort(frames);
  return frames.at(frames.size() * 99 / 100);
}
