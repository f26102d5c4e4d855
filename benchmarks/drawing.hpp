#pragma once
// What the measurements of drawing share.
#include <cstddef>
#include <functional>

// While it exists, the graphics card is told everything but to draw, so that a painted frame takes the time
// of our own code. It counts what would have been drawn. The screen must be open.
class IdleCard {
 public:
  IdleCard();
  ~IdleCard();
  static inline std::size_t triangles = 0;

 private:
  std::function<void()> restore;
};

// While it exists the screen is a window, as somebody without a graphics card has it, drawn on this thread.
class SoftwareWindow {
 public:
  SoftwareWindow();
  ~SoftwareWindow();
  static double FrameMilliseconds(const std::function<void()>& frame);  // the median, in the thread's time
};

double ThreadMilliseconds();  // processor time of this thread so far, unaffected by other programs
double ThreadMilliseconds(const std::function<void()>& run);
std::size_t Allocations();  // number of allocations by this thread so far
