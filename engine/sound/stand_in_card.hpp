#pragma once
#include <vector>

// A simulated sound card: tests set its clock and make it request sound. While it exists, positions follow it
// like a real one.
class StandInCard {
 public:
  StandInCard();
  ~StandInCard();
  StandInCard(const StandInCard&) = delete;

  double now = 0;                      // seconds
  std::vector<float> Ask(int frames);  // interleaved left and right
};
