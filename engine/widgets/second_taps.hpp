#pragma once
#include "engine/common.hpp"

// Which taps count: the rule is in interface.cpp.
struct SecondTaps {
  static bool Hears(Vector2 point);  // true if a tap at `point` would count now
  // Like Hears, for a key that closes or answers a window; call it with each press.
  static bool HearsKey(Node* target);
  // For code that reads Input: true if the touch was aimed at earlier content.
  static bool MeansOther(int finger);
  // For actions on a row's player in a self-scrolling list: true if another row may be meant.
  static bool MeansNeighbour(int finger);
  // Ignores a quick second tap after this one, where it would undo the first, as on a button that opens and
  // closes a list, or be refused, as on "Send".
  static void Ignore();
  // For instruments, such as a drum: every tap counts, even at once.
  static void Allow(Node* part);
};
