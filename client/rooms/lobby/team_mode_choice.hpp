#pragma once
#include "engine/widgets/widgets.hpp"

// The drop-down for a room's team mode: solo (0), teams (1) or couples (2).
class TeamModeChoice : public Object {
 public:
  static void Fill(DropDown* list);               // with the enabled modes; selects the first
  static int Read(DropDown* list, Sprite* sign);  // also sets `sign`
};
