#pragma once
#include "engine/widgets/panel.hpp"

// What an eye meets on the screen, whether or not it takes touches. What has come in this frame is there,
// too.
struct Drawn {
  static bool At(Vector2 screenPoint, const std::function<bool(const Panel&)>& counts) {
    return In({screenPoint.x, screenPoint.y, 0, 0}, counts);
  }
  static bool In(const Rect& screenArea, const std::function<bool(const Panel&)>& counts);
};
