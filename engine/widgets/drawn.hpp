#pragma once
#include "engine/widgets/panel.hpp"

// What an eye meets at a point of the screen, whether or not it takes touches.
struct Drawn {
  static bool At(Vector2 screenPoint, const std::function<bool(const Panel&)>& counts);
};
