#pragma once
#include "engine/objects/node.hpp"

// What a player sees, without knowledge of any window: the place, and the possible moves.
struct Sight {
  struct Move {
    enum Kind { Tap, Drag, Type, Watch } kind = Tap;
    std::string name;  // "tap BagWindow/Page/Choice"; cells of a list share it
    std::string path;  // this object's
    Vector2 point{0};
  };
  static Sight Now();

  std::string place;                 // the scene
  std::vector<std::string> windows;  // touchable ones
  std::vector<Move> moves;           // empty while the player must wait
  std::string Name() const;          // "Community: BagWindow"
};
