#pragma once
#include <filesystem>

#include "engine/base/time.hpp"
#include "tools/live/live_game.hpp"

struct ClockByHand {  // the game turns it; whoever measures next needs the real one
  ~ClockByHand() { Time::UseSystemClock(); }
};

// The game of a new player, to be measured. One lives at a time.
struct MeasuredGame : ClockByHand, LiveGame {
  explicit MeasuredGame(bool draws) : LiveGame({.home = FreshHome(), .draws = draws}) {}

 private:
  static std::string FreshHome() {
    const std::string home = "build/home/bench";
    std::filesystem::remove_all(home);
    return home;
  }
};
