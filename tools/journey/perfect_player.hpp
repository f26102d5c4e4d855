#pragma once
// Dances every match that begins during its lifetime, with touches on the beat, or off it by a chosen amount.
// It follows the music's time and the chart, not the judge line, so it notices when the two drift apart.
//
//   PerfectPlayer hands;
//   player.Seconds(30);
#include <random>

#include "client/game/rhythm/dance_game.hpp"
#include "engine/input/input.hpp"

class PerfectPlayer {
 public:
  // How to play a mode's charts; each registers from its own file in this folder. The tests of all modes and
  // the benchmarks use this list.
  struct Mode {
    int number;
    std::string name;
    void (*plan)(DanceGame& game, PerfectPlayer& hands);  // called when the music begins
  };
  static bool Add(Mode mode);
  static const std::vector<Mode>& Modes();  // sorted by number

  // For plans: schedule touches, in any order, each from its beginning. Lines count from the song's
  // start, points are pixels.
  void Touch(float line, int finger, TouchPhase phase, Vector2 point);
  void Press(float from, float to, int finger, Vector2 point);

  bool rests = false;  // suppresses new touches

  // Human errors, from the next match on.
  double late = 0, unsteady = 0;  // seconds: mean delay and standard deviation
  int leavesOut = 0;              // skips every nth touch; 0 is off

  PerfectPlayer();
  PerfectPlayer(const PerfectPlayer&) = delete;
  ~PerfectPlayer();

 private:
  struct Hand {
    float off = 0;  // delay, in chart lines
    bool leftOut = false;
  };
  void Step();
  Ref<DanceGame> game;
  std::multimap<float, InputEvent> planned;  // by chart line
  std::map<int, Hand> hands;                 // by finger
  std::mt19937 chance;
  int touches = 0;
};
