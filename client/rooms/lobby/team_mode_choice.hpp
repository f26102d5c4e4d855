#pragma once
#include "engine/widgets/widgets.hpp"

// The drop-down by which a room is danced alone (0), in teams (1) or as couples (2).
class TeamModeChoice : public Object {
 public:
  static void Fill(DropDown* list);               // with those that are open; the first is chosen
  static int Read(DropDown* list, Sprite* sign);  // and shows its sign
};
