#pragma once
#include "engine/base/math.hpp"
#include "engine/objects/node.hpp"

// Maps positions of the 960 x 640 design to the screen, relative to a corner, an edge or the middle.
class CoordinateConver : public Object {
 public:
  CoordinateConver(Node* /*root*/, float curw, float curh) : current(curw, curh) {}
  void setWindowSize(Vector2 size);
  void setWindowSize(float x, float y);
  static Vector3 getAnchor(int anchor, float w, float h);  // 0 to 8, row by row from the upper left
  Vector3 getPosition(int anchor, float x, float y) const;

 private:
  Vector2 current, design{960, 640};
};
