#include "client/core/coordinate_conver.hpp"

Vector3 CoordinateConver::getAnchor(int anchor, float w, float h) {
  if (anchor < 0 || anchor > 8) return {w, 0, 0};
  return {w * static_cast<float>(anchor % 3) / 2, h * static_cast<float>(2 - anchor / 3) / 2, 0};
}

Vector3 CoordinateConver::getPosition(int anchor, float x, float y) const {
  return Vector3(x, y, 0) - getAnchor(anchor, design.x, design.y) + getAnchor(anchor, current.x, current.y) -
         getAnchor(4, current.x, current.y);
}
