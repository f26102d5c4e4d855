#pragma once
#include <cstdlib>

#include "engine/graphics/screen.hpp"

// A window as players have it, also where there is no display.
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
