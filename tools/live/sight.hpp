#pragma once
#include "engine/objects/node.hpp"

// A player's view, read from the colliders: the place and the possible moves.
struct Sight {
  struct Move {
    enum Kind { Tap, Drag, Type, Watch } kind = Tap;
    std::string name;  // "tap BagWindow/Page/Choice"; cells of a list share it
    std::string path;  // the object's path, unique for each cell of a list
    Vector2 point{0};
  };
  static Sight Now();

  std::string place;                 // the scene's name
  std::vector<std::string> windows;  // names of those that take touches
  std::vector<Move> moves;           // empty while the player must wait
  std::string Name() const;          // "Community: BagWindow"
};
