#pragma once
#include "engine/base/callback.hpp"

class Node;

// Lists use their rows again. A finger that lies on this one clicks nothing if it then shows something else.
struct ListRows {
  static void Refill(Node* row, const Callback<void()>& fill);
};
