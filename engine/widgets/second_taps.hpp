#pragma once
#include "engine/common.hpp"

// Which taps are heard: the rule stands in interface.cpp.
struct SecondTaps {
  static bool Hears(Vector2 point);  // now
  // The same rule for a key that closes or answers what is shown: asked with each press.
  static bool HearsKey(Node* target);
  // For who reads touches himself: the finger was meant for what lay there before.
  static bool MeansOther(int finger);
  // For deeds to whom a row names, in a list that slides by itself: the finger may have meant another row.
  static bool MeansNeighbour(int finger);
  // For a tap that the next one undoes, as on a button that opens and closes a list, or that it would only
  // hear refused, as on "Send": one that follows at once does nothing.
  static void Ignore();
  // For what is played, as a drum: each tap counts, also when it has just come.
  static void Allow(Node* part);
};
