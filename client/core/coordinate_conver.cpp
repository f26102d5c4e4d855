/*
 * Moves a design position to the screen by keeping its distance from one of nine anchor points.
 */
#include "client/core/coordinate_conver.hpp"

RECORD(CoordinateConver);
CONSTRUCTOR(CoordinateConver, Node*, float, float);
MAY_BE_NONE(CoordinateConver, new, 1);

void CoordinateConver::setWindowSize(Vector2 size) {
  SCRIPTED(CoordinateConver, setWindowSize, size);
  design = size;
}
void CoordinateConver::setWindowSize(float x, float y) {
  SCRIPTED(CoordinateConver, setWindowSize, x, y);
  design = {x, y};
}

Vector3 CoordinateConver::getAnchor(int anchor, float w, float h) {
  SCRIPTED_STATIC(CoordinateConver, getAnchor, anchor, w, h);
  if (anchor < 0 || anchor > 8) return {w, 0, 0};
  // The y axis points up, so the top row gets the full height: anchor 5 of 960 x 640 is (960,
  // 320).
  return {w * static_cast<float>(anchor % 3) / 2, h * static_cast<float>(2 - anchor / 3) / 2, 0};
}

Vector3 CoordinateConver::getPosition(int anchor, float x, float y) const {
  // The result counts from the screen's middle: on 1280 x 720, anchor 8 takes (900, 40) to (580,
  // -320).
  SCRIPTED(CoordinateConver, getPosition, anchor, x, y);
  return Vector3(x, y, 0) - getAnchor(anchor, design.x, design.y) + getAnchor(anchor, current.x, current.y) -
         getAnchor(4, current.x, current.y);
}
