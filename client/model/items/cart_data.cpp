/*
 * Keeps the cart and the saved outfit as two lists of codes, both filled through one helper that
 * refuses duplicates and stops at kMostItems. Removing a code that a list does not hold changes
 * nothing.
 */
#include "client/model/items/cart_data.hpp"

#include "client/model/shop/shop_data_manager.hpp"
#include "engine/base/reflect.hpp"

RECORD(CartData);
FIELDS(CartData, CartItems, SaveItems, TryOnSelectItemIds, SaveLook);

namespace {
bool Holds(const std::vector<int>& list, int id) {
  return std::find(list.begin(), list.end(), id) != list.end();
}
// The duplicate test comes before the limit: with 50 entries, a code already held still gives
// true, while a new one gives false and leaves the list unchanged.
bool Add(std::vector<int>& list, int id) {
  if (Holds(list, id)) return true;
  if (list.size() >= CartData::kMostItems) return false;
  list.push_back(id);
  return true;
}
}  // namespace

bool CartData::AddCartItem(int id) {
  SCRIPTED(CartData, AddCartItem, id);
  return Add(CartItems, id);
}
void CartData::RemoveCartItem(int id) {
  SCRIPTED(CartData, RemoveCartItem, id);
  std::erase(CartItems, id);
}
void CartData::ClearCart() {
  SCRIPTED(CartData, ClearCart);
  // The SaveLook mark goes with the cart; ClearSave leaves it alone.
  CartItems.clear();
  SaveLook = false;
}
void CartData::MarkSaveLook() {
  SCRIPTED(CartData, MarkSaveLook);
  SaveLook = true;
}
bool CartData::AddSaveItem(int id) {
  SCRIPTED(CartData, AddSaveItem, id);
  return Add(SaveItems, id);
}
void CartData::RemoveSaveItem(int id) {
  SCRIPTED(CartData, RemoveSaveItem, id);
  std::erase(SaveItems, id);
}
void CartData::ClearSave() {
  SCRIPTED(CartData, ClearSave);
  SaveItems.clear();
}
bool CartData::SavedHasItem(int id) {
  SCRIPTED(CartData, SavedHasItem, id);
  return Holds(SaveItems, id);
}
int CartData::GetCartItemBagCount() {
  SCRIPTED(CartData, GetCartItemBagCount);
  // With three codes in the cart, one of them from the baby shop, the count is 2.
  return static_cast<int>(std::ranges::count_if(CartItems, [](int id) {
    return ShopDataManager::Instance().GetItemByItemId(id)->ShopType != ShopItem::kBabyShop;
  }));
}
