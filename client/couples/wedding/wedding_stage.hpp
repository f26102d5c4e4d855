#pragma once
#include "engine/animation/animator.hpp"
#include "engine/base/held.hpp"

// Music and camera, which a wedding borrows from the room.
class WeddingStage {
 public:
  void PlayMarch();
  void TakeCamera(const std::string& shots);  // a controller
  void GiveBack();

 private:
  Held<AnimationController> before;
  float fieldOfView = 0;  // 0: the camera is the room's
};
