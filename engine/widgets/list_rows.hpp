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
};
