#pragma once
#include "engine/common.hpp"

class Item;

// A thing in the frame of its quality, wherever it is shown: fills the piece `item`.
class ItemCell : public Object {
 public:
  // count: pieces, or days of a timed thing, or -1 for ever; 0 shows none.
  static void Show(Node* cell, int code, std::int64_t count);
  // What has come since this game started is a parcel until it starts anew.
  static std::shared_ptr<Item> ThingOf(int code);
  static void ShowTip(int code);                  // its name and its sentence
  static bool LastsForEver(std::int64_t expiry);  // of a timed thing in the bag
  static bool IsOwnedForGood(int code);           // and is not sold to her again
  static bool Has(int code);  // so that another would bring her nothing, or less than it costs
};
