#pragma once
#include "engine/common.hpp"

class Item;

// Shows an item in the frame of its quality: fills the template piece `item`.
class ItemCell : public Object {
 public:
  // `count`: pieces, or days of a timed item, or -1 for ever; 0 hides it.
  static void Show(Node* cell, int code, std::int64_t count);
  // Returns the item, or a parcel if the client's tables lack it.
  static std::shared_ptr<Item> ThingOf(int code);
  static void ShowTip(int code);                  // shows the item's name and description
  static bool LastsForEver(std::int64_t expiry);  // `expiry` as in the bag
  static bool IsOwnedForGood(int code);           // such items are not sold again
  static bool Has(int code);                      // true if a second one would be wasted
};
