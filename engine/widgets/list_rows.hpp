#pragma once
#include "engine/base/callback.hpp"

class Node;

// Lists use their rows again. A finger that lies on this one clicks nothing if it then shows something else.
struct ListRows {
  // Its words and sprites tell, but for numbers that may count on.
  static void Refill(Node* row, const Callback<void()>& fill);
  // Where all that may change, as of a friend who comes and goes, the fill names whom or what the row shows,
  // or a part of it.
  static void Name(Node* part, const std::string& shown);
  static void Renew(const Node* part);  // it is something else now: a kept window that opens once more
};
