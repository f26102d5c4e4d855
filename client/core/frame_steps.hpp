#pragma once
// What moves by one step a frame moves alike on every machine: it takes as many steps as it would have had at
// 30 frames a second.
class FrameSteps {
 public:
  static constexpr float kSeconds = 1 / 30.0f;

  int Take(float frame) {  // in seconds
    waiting += frame / kSeconds;
    const int steps = static_cast<int>(waiting + kRounding);
    waiting -= static_cast<float>(steps);
    return steps;
  }

 private:
  static constexpr float kRounding = 0.001f;
  float waiting = 0;
};
