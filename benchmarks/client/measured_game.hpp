#pragma once
#include <filesystem>

#include "engine/base/time.hpp"
#include "tools/live/live_game.hpp"

// The destructor restores the system clock for the next benchmark, since LiveGame replaces it.
struct ClockByHand {
  ~ClockByHand() { Time::UseSystemClock(); }
};

// A new player's game, for benchmarks. Only one may exist at a time.
struct MeasuredGame : ClockByHand, LiveGame {
  explicit MeasuredGame(bool draws) : LiveGame({.home = FreshHome(), .draws = draws}) {}

 private:
  static std::string FreshHome() {
    const std::string home = "build/home/bench";
    std::filesystem::remove_all(home);
    return home;
  }
};
