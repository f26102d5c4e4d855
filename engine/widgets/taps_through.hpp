#pragma once
#include "engine/objects/component.hpp"

// On the invisible cover behind a menu or picker, which closes on a tap outside. Passes that tap to the
// button or input field below it; with `onlyToFields`, only to input fields and their siblings, as other
// buttons may do harm, such as in a room.
class TapsThrough : public Component {
 public:
  bool onlyToFields = false;
  void OnClick() override;
};
