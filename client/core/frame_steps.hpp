#pragma once
// Makes movement by one step per frame independent of the frame rate: returns how many steps are due at 30
// per second.
class FrameSteps {
 public:
  static constexpr float kSeconds = 1 / 30.0f;

  int Take(float frame) {  // `frame` in seconds
    waiting += frame / kSeconds;
    const int steps = static_cast<int>(waiting + kRounding);
    waiting -= static_cast<float>(steps);
    return steps;
  }

 private:
  static constexpr float kRounding = 0.001f;
  float waiting = 0;
};
