#pragma once
#include "engine/base/object.hpp"
#include "engine/base/value.hpp"

// What the player has picked in the shops, and the outfit that he tried on there and wants to keep in mind.
class CartData : public Object {
 public:
  static constexpr std::size_t kMostItems = 50;
  std::vector<int> CartItems, SaveItems, TryOnSelectItemIds;
  bool SaveLook = false;

  bool AddCartItem(int id);  // false when the cart is full
  void RemoveCartItem(int id);
  void ClearCart();
  void MarkSaveLook();
  bool AddSaveItem(int id);
  void RemoveSaveItem(int id);
  void ClearSave();
  bool SavedHasItem(int id);
  int GetCartItemBagCount();  // how many go into the own bag, and not to a baby
};
