#pragma once
#include "engine/base/object.hpp"
#include "engine/base/value.hpp"

// The player's shopping cart, and the saved outfit that was tried on in the shop.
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
  int GetCartItemBagCount();  // counts items for the player's own bag, not for a baby
};
