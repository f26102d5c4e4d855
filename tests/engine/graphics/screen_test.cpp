#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include "tests/hidden_window.hpp"

TEST(ScreenTest, AWindowHasRoomOnTheDesk) {
  SDL_Rect desk{};
  {
    HiddenWindow small(160, 90);
    ASSERT_EQ(SDL_GetDisplayUsableBounds(0, &desk), 0);
    EXPECT_EQ(Screen::Width(), 160);
  }
  HiddenWindow large(desk.w * 2, desk.h);
  EXPECT_EQ(Screen::Width(), desk.w);
  EXPECT_EQ(Screen::Height(), desk.h / 2);  // as wide for its height as before
}
