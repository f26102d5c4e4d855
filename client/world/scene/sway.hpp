#pragma once
#include "engine/objects/component.hpp"

// Scenery that moves by itself: swings or drifts to and fro, or rotates.
class Sway : public Component {
 public:
  Vector3 angles{0}, way{0};  // amplitudes: degrees, and units
  float seconds = 4;          // period
  float phase = 0;            // 0 to 1
  Vector3 spin{0};            // degrees a second
  double time = 0;            // seconds since the start
  void Wake() override;
  void Update() override;

 private:
  Vector3 place{0};
  Quaternion rotation{1, 0, 0, 0};
};
