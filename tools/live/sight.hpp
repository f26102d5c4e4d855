#pragma once
#include "engine/objects/node.hpp"

// What a player sees before them, without knowing any window: where they are, and what they can do there.
struct Sight {
  struct Move {
    enum Kind { Tap, Drag, Type, Watch } kind = Tap;
    std::string name;  // "tap BagWindow/Page/Choice": the cells of a list share theirs
    std::string path;  // of this very object
    Vector2 point{0};
  };
  static Sight Now();

  std::string place;                 // the scene
  std::vector<std::string> windows;  // those that a finger reaches
  std::vector<Move> moves;           // none while the player has to wait
  std::string Name() const;          // "Community: BagWindow"
};
