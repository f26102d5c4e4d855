#pragma once
#include "engine/widgets/interface.hpp"

// Turns a figure in a window with the finger, at any resolution.
inline void RotateByDrag(Node& figure, Vector2 pixels) {
  constexpr float kDegrees = 1;  // per layout unit
  figure.SetLocalAngles(figure.LocalAngles() -
                        Vector3(0, kDegrees * pixels.x * InterfaceRoot::PixelSize(), 0));
}
