/*
 * Ten seconds of frames must give 300 steps at any rate, with one step of tolerance for rounding.
 */
#include "client/core/frame_steps.hpp"

#include <gtest/gtest.h>

TEST(FrameSteps, AreThirtyPerSecondAtAnyFrameRate) {
  for (const int rate : {8, 15, 30, 60, 144}) {
    FrameSteps steps;
    int taken = 0;
    for (int frame = 0; frame < 10 * rate; ++frame) taken += steps.Take(1.0f / static_cast<float>(rate));
    EXPECT_NEAR(taken, 300, 1) << rate;
  }
}
