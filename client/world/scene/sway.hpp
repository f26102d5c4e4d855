#pragma once
#include "engine/objects/component.hpp"

// Scenery that moves by itself: it swings or drifts to and fro around where it stands, or goes round.
class Sway : public Component {
 public:
  Vector3 angles{0}, way{0};  // how far to each side
  float seconds = 4;          // there and back
  float phase = 0;            // 0 to 1
  Vector3 spin{0};            // degrees a second
  double time = 0;            // seconds since it began, which may be long ago
  void Wake() override;
  void Update() override;

 private:
  Vector3 place{0};
  Quaternion rotation{1, 0, 0, 0};
};
