#pragma once
#include "engine/graphics/camera.hpp"

// A tap on another player's avatar. People have no colliders, which would stand in the way of walks and
// cameras: the finger's ray is held against each of them.
class PersonTap : public Object {
 public:
  static int Named(Vector2 finger);  // whose name it has touched: he may stand behind others; 0: nobody's
  static int Find(const Ray& ray, float nearerThan);  // the nearest one's number; 0: nobody
  static int On(const Node& seat);                    // who sits there; 0: nobody
  static bool Offer(int usersn, Vector2 finger);      // the scripts'; false when they let the tap pass
};
