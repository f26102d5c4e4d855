#pragma once

class Node;

struct SecondTaps {
  // For who reads touches himself: the finger taps at what has gone from there since, see interface.cpp.
  static bool MeansOther(int finger);
  // For a tap that the next one undoes, as on a button that opens and closes a list, or that it would only
  // hear refused, as on "Send": one that follows at once does nothing.
  static void Ignore();
  // For what is played, as a drum: each tap counts, also when it has just come.
  static void Allow(Node* part);
  static bool GoOn();  // a finger has tapped a moment ago, and may be at it still
};
