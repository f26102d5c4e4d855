#pragma once
#include "engine/common.hpp"

// Tells whether a tap counts, or was meant for earlier content. interface.cpp has the rule.
struct SecondTaps {
  static bool WouldTapBeAccepted(Vector2 point);
  // For a key that closes or answers a window; call it with each press.
  static bool AcceptKeyPress(Node* target);
  // For code that reads Input: true if the touch was aimed at earlier content.
  static bool WasForEarlierContent(int finger);
  // True if the list had just scrolled by itself, so that the tap may have been meant for another row.
  static bool MayMeanOtherRow(int finger);
  // Ignores a quick second tap after this one, where it would undo the first, as on a button that opens and
  // closes a list, or be refused, as on "Send".
  static void Ignore();
  // For instruments, such as a drum: every tap counts, even at once.
  static void AllowQuickTaps(Node* part);
  // For a button that leaves a place: ignores taps and keys for a second after a key press, or after a window
  // closes that covered or replaced the button's own, as a hasty second press may follow.
  static void RestAfterWindows(Node* button);
  static void NoteWindowClosing(const Node* window);  // call it before the window disappears
};
