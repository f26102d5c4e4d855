#pragma once
// Dances every match that begins while it lives, by touches that land on the beat, or as far off it as one
// likes. It goes by the music's time and the chart, never by the judge line, so it notices when the two drift
// apart.
//
//   PerfectPlayer hands;
//   player.Seconds(30);
#include <random>

#include "client/game/rhythm/dance_game.hpp"
#include "engine/input/input.hpp"

class PerfectPlayer {
 public:
  // Each mode tells in a file beside this one how its charts are played. The tests of all modes, the journey
  // and the benchmarks go through this list.
  struct Mode {
    int number;
    std::string name;
    void (*plan)(DanceGame& game, PerfectPlayer& hands);  // called when the music begins
  };
  static bool Add(Mode mode);
  static const std::vector<Mode>& Modes();  // by their numbers

  // For plans, in any order. Lines count from the song's start, points are pixels.
  void Touch(float line, int finger, TouchPhase phase, Vector2 point);
  void Press(float from, float to, int finger, Vector2 point);

  bool rests = false;  // meanwhile no finger comes down

  // What people are like, from their next match on.
  double late = 0, unsteady = 0;  // seconds; of the second, two touches in three stay within
  int leavesOut = 0;              // every so manieth touch; 0 is none

  PerfectPlayer();
  PerfectPlayer(const PerfectPlayer&) = delete;
  ~PerfectPlayer();

 private:
  struct Hand {
    float off = 0;  // lines by which this touch comes late
    bool leftOut = false;
  };
  void Step();
  Ref<DanceGame> game;
  std::multimap<float, InputEvent> planned;  // by line
  std::map<int, Hand> hands;                 // by finger
  std::mt19937 chance;
  int touches = 0;
};
