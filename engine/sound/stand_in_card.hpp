#pragma once
#include <vector>

// A sound card whose clock is set by hand, and which asks for sound when it is told to. While it exists,
// positions follow it as they follow a real one.
class StandInCard {
 public:
  StandInCard();
  ~StandInCard();
  StandInCard(const StandInCard&) = delete;

  double now = 0;                      // seconds
  std::vector<float> Ask(int frames);  // interleaved left and right
};
