#pragma once
// Tools to measure drawing, processor time and allocations.
#include <cstddef>
#include <functional>

// Skips all GL draw, clear and blit calls during its lifetime, so that frames are measured without rendering.
// Counts the skipped triangles. The screen must be open.
class IdleCard {
 public:
  IdleCard();
  ~IdleCard();
  static inline std::size_t triangles = 0;

 private:
  std::function<void()> restore;
};

// During its lifetime, the screen is a window that this thread renders in software, not the graphics card.
class SoftwareWindow {
 public:
  SoftwareWindow();
  ~SoftwareWindow();
  // Returns the median processor time of this thread for a call of `frame` and its rendering.
  static double FrameMilliseconds(const std::function<void()>& frame);
};

double ThreadMilliseconds();  // processor time of this thread so far, unaffected by other programs
double ThreadMilliseconds(const std::function<void()>& run);
std::size_t Allocations();  // number of allocations by this thread so far
