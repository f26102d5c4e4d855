#pragma once
#include <functional>
#include <string>

#include "engine/base/math.hpp"

// What the windows and the overlay ask of the rooms above. These give their answers when they start; until
// then the neutral ones here hold.
struct Upstairs {
  static inline std::function<void(int& gold, int& diamond, int& tili)> selfRiches = [](int&, int&, int&) {};

  static inline std::function<bool()> isGaming = [] { return false; };  // a round, a wedding or a replay runs
  static inline std::function<void(Vector2 screenPoint)> sceneClick = [](Vector2) {};  // past all windows
  static inline std::function<void(Vector2 delta)> sceneDrag = [](Vector2) {};
  static inline std::function<void(bool down)> scenePress = [](bool) {};
};
