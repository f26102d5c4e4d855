#pragma once
#include "engine/objects/component.hpp"

// Simulates a phone's system on a desktop: purchases open a window of the game, and Escape is the back key if
// the platform signs in.
class DesktopHost : public Component {
 public:
  static void Begin();  // does nothing on a phone
  void Update() override;
};
