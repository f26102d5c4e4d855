#pragma once
#include "engine/widgets/widget.hpp"

// On a grid in a scroll view: brings what was chosen into the middle, as far as the content reaches, and
// reports it.
class CenterOnChild : public Component {
 public:
  Callback<void(Node*)> onCenter;
  float strength = 8;
  void CenterOn(Node* chosen);
};
