/*
 * Shows one food with its picture, quality and owned amount, and passes the player's choice on.
 * SetData must come before a tap, as the tap reads the item it stores. A tap opens one of two
 * tips: using calls the owner's callback with this row, and buying counts the bag again.
 */
#include "client/pets/pet_food_info.hpp"

#include "client/model/items/bag_data_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_picture.hpp"

CLASS(PetFoodInfo, ChildWindow);
CONSTRUCTOR(PetFoodInfo, Node*);
FIELDS(PetFoodInfo, count);
METHODS(PetFoodInfo, Data);

// Judges by the first shop entry; an item without entries is not on sale.
bool IsOnSale(int itemCode) {
  const auto entries = ShopDataManager::Instance().GetItemShops(itemCode);
  return !entries.empty() && entries.front()->Sale;
}

PetFoodInfo::PetFoodInfo(Node* row) : ChildWindow(row) {
  OnTap("Background/frame", {this, &PetFoodInfo::onClicked});
}

void PetFoodInfo::SetData(std::shared_ptr<Item> item, MethodCallback2 onSelect) {
  SCRIPTED(PetFoodInfo, SetData, item, onSelect);
  _data = item;
  _OnSelect = onSelect;
  ItemPicture::Show(GetChildComponent<Image>("Background/tex_icon"), item);
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>("Background/frame"), item->Quality);
  // Nothing is bought here: the call reads the owned amount and writes it to the label.
  OnBuy();
}

void PetFoodInfo::onClicked() {
  SCRIPTED(PetFoodInfo, onClicked);
  constexpr int kTipX = 165;
  // Food that is neither owned nor on sale also gets the tip for using, so the buying tip appears
  // just for a count of 0 with the item on sale.
  if (count > 0 || !IsOnSale(_data->ID))
    Qm::UIManager::OpenWindow("ItemTip", {true, _data, MethodCallback1(this, &PetFoodInfo::OnUse), kTipX});
  else
    Qm::UIManager::OpenWindow("ItemTip2", {_data, MethodCallback1(this, &PetFoodInfo::OnBuy), kTipX});
}

void PetFoodInfo::OnUse() {
  SCRIPTED(PetFoodInfo, OnUse);
  if (_OnSelect) _OnSelect(Value(this));
}

void PetFoodInfo::OnBuy() {
  SCRIPTED(PetFoodInfo, OnBuy);
  count = BagDataManager::Instance().GetItemNum(_data->ID);
  setCount(0);
}

void PetFoodInfo::setCount(int deltaCount) {
  SCRIPTED(PetFoodInfo, setCount, deltaCount);
  // Stops at 0: a count of 2 less 3 gives 0. Passing 0 merely redraws the label.
  count = std::max(0, count - deltaCount);
  GetChildComponent<Label>("lab_count")->SetText(std::to_string(count));
}
