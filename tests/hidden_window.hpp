#pragma once
#include <cstdlib>

#include "engine/graphics/screen.hpp"

// Opens a window like the player's, but without a display.
struct HiddenWindow {
  HiddenWindow(int width, int height) {
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    Screen::Open(Screen::Kind::Window, width, height);
  }
  ~HiddenWindow() {
    Screen::Close();
    unsetenv("SDL_VIDEODRIVER");
  }
};
