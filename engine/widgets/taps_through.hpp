#pragma once
#include "engine/objects/component.hpp"

// On the unseen cover around a menu or picker, which closes at a tap beside it. The tap also presses the
// button or the field that the player saw there.
class TapsThrough : public Component {
 public:
  void OnClick() override;
};
