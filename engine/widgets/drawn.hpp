#pragma once
#include "engine/widgets/panel.hpp"

// Tests whether a widget draws at a screen position, touchable or not. Includes widgets created in this
// frame.
struct Drawn {
  static bool At(Vector2 screenPoint, const std::function<bool(const Panel&)>& counts) {
    return In({screenPoint.x, screenPoint.y, 0, 0}, counts);
  }
  static bool In(const Rect& screenArea, const std::function<bool(const Panel&)>& counts);
};
