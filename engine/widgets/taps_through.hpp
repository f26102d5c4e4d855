#pragma once
#include "engine/objects/component.hpp"

// On the unseen cover around a menu or picker, which closes at a tap beside it. The tap also presses the
// button or the field that the player saw there. Where a button may do what he would regret, as in a room,
// only a field takes the tap, and what stands in a row with one.
class TapsThrough : public Component {
 public:
  bool onlyToFields = false;
  void OnClick() override;
};
