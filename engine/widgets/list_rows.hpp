#pragma once
#include "engine/base/callback.hpp"

class Node;

// Lists reuse their rows. A row with new content ignores taps for a moment, see interface.cpp.
struct ListRows {
  // Calls `fill`, and detects new content by texts, sprites and names, not by counters.
  static void Refill(Node* row, const Callback<void()>& fill);
  // Names what `part` shows, so that another name counts as new content. For rows that look alike, such as
  // songs of the same name, or whose sprites change by themselves, such as a friend's online state.
  static void Name(Node* part, const std::string& shown);

  // Greys `row`, which a tap has answered or deleted, and keeps it in its place without taps until a second
  // after the latest such tap: a second tap must not hit the next row.
  static void Rest(Node* row);
  // If a row of `list` rests, returns true, and calls `change` to update the list once the rest is over,
  // unless the list is hidden by then.
  static bool Delays(Node* list, const Callback<void()>& change);
  static bool IsResting(const Node* part);  // true if `part` lies on a resting row
  static void EndRest(const Node* row);     // call it when the row shows something else
};
