#pragma once
#include "engine/objects/component.hpp"

// What a phone does on its own screen and with its own keys, where a desktop stands for it: the store's sheet
// is a window of the game, and Escape is the back key.
class DesktopHost : public Component {
 public:
  static void Begin();  // does nothing on a phone
  void Update() override;
};
