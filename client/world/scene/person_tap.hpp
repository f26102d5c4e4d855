#pragma once
#include "engine/graphics/camera.hpp"

// Detects taps on other players' avatars. These have no colliders, which would block walks and cameras, so
// the ray is tested against each avatar.
class PersonTap : public Object {
 public:
  static int PlayerWithNameAt(Vector2 finger);  // player whose name was tapped, even behind others; 0: none
  static int Find(const Ray& ray, float nearerThan);  // nearest player, not on a swing or bed; 0: none
  static int PlayerOnSeat(const Node& seat);          // player on the seat; 0: none, or a swing or bed
  static bool Offer(int usersn, Vector2 finger);  // shows a player's menu; in Lua; false if the tap passes on
};
