#pragma once
#include "engine/animation/animator.hpp"
#include "engine/base/held.hpp"

// Replaces the room's music and camera for a wedding.
class WeddingCutscene {
 public:
  void PlayMarch();
  void PlayCameraShots(const std::string& shots);  // path of an animation controller
  void RestoreMusicAndCamera();

 private:
  Held<AnimationController> before;
  float fieldOfView = 0;  // 0: the camera is the room's
};
