#pragma once
#include "engine/widgets/interface.hpp"

// What stands in a window turns with the finger, alike on every screen.
inline void TurnWithFinger(Node& figure, Vector2 pixels) {
  constexpr float kDegrees = 1;  // for each unit of the layout
  figure.SetLocalAngles(figure.LocalAngles() -
                        Vector3(0, kDegrees * pixels.x * InterfaceRoot::PixelSize(), 0));
}
