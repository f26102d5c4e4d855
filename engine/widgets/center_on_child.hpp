#pragma once
#include "engine/widgets/widget.hpp"

// On a grid in a scroll view: scrolls a chosen child to the centre, as far as the content allows, and reports
// it.
class CenterOnChild : public Component {
 public:
  Callback<void(Node*)> onCenter;
  float strength = 8;
  void CenterOn(Node* chosen);
};
