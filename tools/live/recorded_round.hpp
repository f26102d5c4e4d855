#pragma once
#include "client/model/records/dance_recorder.hpp"
#include "tools/live/live_game.hpp"

// The perfect player dances a real round with three inhabitants, up to its results.
struct RecordedRound {
  int mode = 1, song = 20021, diff = 1, stage = 1;
  void Begin(LiveGame& game) const;
  std::shared_ptr<DanceRecorder> Dance(LiveGame& game) const;
};
