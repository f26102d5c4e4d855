#pragma once
#include "engine/base/callback.hpp"

class Node;

// Lists use their rows again. A row that shows something else is new under a finger, see interface.cpp.
struct ListRows {
  // Its words, sprites and named parts tell, but for numbers that may count on.
  static void Refill(Node* row, const Callback<void()>& fill);
  // Where rows look alike, as those of songs with one name, or change their sprites by themselves, as those
  // of friends who come and go, the fill names whom or what the row shows, or a part of it.
  static void Name(Node* part, const std::string& shown);

  // Greys `row`, which a tap has answered or deleted, and keeps it in its place without taps until a second
  // after the last such tap: a second tap must not hit the next row.
  static void Rest(Node* row);
  // True while a row of `list` rests. Then `change`, which would fill the list again, is called afterwards,
  // unless the list is hidden by then.
  static bool Delays(Node* list, const Callback<void()>& change);
  static bool Rests(const Node* part);   // true if `part` lies on a resting row
  static void EndRest(const Node* row);  // for a row that shows something else
};
