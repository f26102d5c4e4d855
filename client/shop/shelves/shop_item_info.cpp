/*
 * Puts shop items into the cart from their cells and provides two variants of the cell. A tap on
 * the buy button reaches OnBuy(), which checks the cart and the player, records the quantity in
 * ShopDataManager and adds the item; Fly() then shows the move and TweenFinish() tells the shop.
 * ShopFineItem has its own way of marking the selected cell, and MultiShopItemInfo sells a fixed
 * count under a limit.
 */
#include "client/shop/shelves/shop_item_info.hpp"

#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/fitting_room.hpp"
#include "engine/base/held.hpp"

CLASS(ShopItemInfo, ShelfCell);
FIELDS(ShopItemInfo, goldCost, diamondCost, hotNewLab, labObtain, babystarlabel, hotNewSpr, buy, goldIcon,
       diamondIcon, babystar, _Temp, _FlyPanel, _ShopData, _OnSelect);
MAY_BE_NONE(ShopItemInfo, SetData, flyPanel);
CLASS(ShopFineItem, ShopItemInfo);
FIELDS(ShopFineItem, putOnId);
CLASS(MultiShopItemInfo, ShopItemInfo);
FIELDS(MultiShopItemInfo, countLabel, onBuyFinish, mCount, mLimit);

constexpr int kNoMoreOfThese = 1154, kInCartAlready = 2116, kForVip = 2171, kCartIsFull = 2725;

void ShopItemInfo::Wake() {
  ShelfCell::Wake();
  buy->onClick.Set({this, &ShopItemInfo::onBuyClicked});
}

void ShopItemInfo::SetData(std::shared_ptr<ShopItem> data, MethodCallback2 selectItem, Node* flyPanel,
                           int babyid) {
  SCRIPTED(ShopItemInfo, SetData, data, selectItem, flyPanel, babyid);
}

void ShopItemInfo::OnClick() { Choose(_OnSelect); }

void ShopItemInfo::onBuyClicked() {
  SCRIPTED(ShopItemInfo, onBuyClicked);
  OnBuy();
}

void ShopItemInfo::OnBuy() {
  SCRIPTED(ShopItemInfo, OnBuy);
  if (!_ShopData || !_ShopData->Sale) return;
  auto& players = RoleManager::Instance();
  auto& cart = *players.Cart;
  // These tips appear only when a button is being tapped; a call from elsewhere is refused
  // silently.
  auto refuse = [](const std::string& why) {
    if (Button::Current()) TopUI::Instance().ShowTip(why);
  };
  if (cart.CartItems.size() >= CartData::kMostItems) return TopUI::Instance().ShowTip(kCartIsFull);
  if (players.SelfData()->VIPLevel < _ShopData->NeedVipLv)
    return refuse(Format(Helper::GetLanguage(kForVip), _ShopData->NeedVipLv));
  const bool isInCart = std::ranges::count(cart.CartItems, _ShopData->ID);
  const bool isWornByBabies = _ItemData->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_BABY_AVATAR);
  if (isWornByBabies && TellIfOwnedForGood(*_ItemData)) return;
  // Only counted items may be added again; anything else goes into the cart once.
  if (isInCart && (isWornByBabies || _ItemData->BagType != static_cast<unsigned>(BagType::NUM)))
    return refuse(Helper::GetLanguage(kInCartAlready));
  auto& quantity = ShopDataManager::Instance().SelectShopItemNums[_ShopData->ShopID];
  // All refusals lie behind, so they never leave a quantity. An item in the cart goes from 2 to 3,
  // while a new one starts at 1, even if an old quantity was left over.
  quantity = isInCart ? quantity + 1 : 1;
  cart.AddCartItem(_ShopData->ID);
  Fly();
}

// Flies a copy into the cart. It deletes itself, so flights may outlive the cell.
void ShopItemInfo::Fly() {
  constexpr float kSeconds = 0.3f;
  // Without a panel to fly over, the news goes out at once.
  if (!_FlyPanel) return TweenFinish();
  Node* copy = node->Copy();
  copy->name = "Flying";
  copy->SetParent(_FlyPanel.get());
  auto* flying = copy->Need<ShopItemInfo>();
  // This makes TweenFinish() destroy the copy. A cell on the shelf has no _Temp and survives the
  // same call.
  flying->_Temp = copy;
  // With its data gone, a tap on the flying copy buys nothing.
  flying->_ShopData = nullptr;
  flying->_ItemData = nullptr;
  Tween::Move(copy, Vector3(0), kSeconds);
  Tween::Scale(copy, Vector3(0), kSeconds).Then({flying, &ShopItemInfo::TweenFinish});
}

void ShopItemInfo::TweenFinish() {
  SCRIPTED(ShopItemInfo, TweenFinish);
  if (_Temp) Destroy(_Temp);
  ClientMsgDispatcher::Instance().Dispatch(MH_Shop, MA_Shop, {});
}

void ShopFineItem::OnDestroy() {
  ShopItemInfo::OnDestroy();
  // The shelves list their fine cells, so a destroyed one must take itself off that list.
  if (const auto shelves = node->GetInParents<ShopNormal>())
    std::erase(shelves->_ShopFineItemInfos, Ref<ShopItemInfo>(this));
}

void ShopFineItem::OnRefreshSelect(Args obj) {
  SCRIPTED(ShopFineItem, OnRefreshSelect, obj);
  putOnId = obj.Get<int>(0, 0);
  if (!_ItemData) return select->SetActive(false);
  // Where the fitting room has no answer, the cell is marked if its item was the last one
  // selected, while the base class would leave the mark as it was.
  select->SetActive(FittingRoom::IsTriedOn(_ItemData).value_or(_ItemData->ID == putOnId));
}

void MultiShopItemInfo::SetData(std::shared_ptr<ShopItem> data, int count, int limit) {
  SCRIPTED(MultiShopItemInfo, SetData, data, count, limit);
  mCount = count;
  mLimit = limit;
  countLabel->SetText(Format("x{0}", count));
  ShopItemInfo::SetData(data, nullptr, nullptr, 0);
  // Has to follow the base call to replace the price of a single piece. The product is taken in 64
  // bits: 50000 times 50000 is 2500000000, too much for an int.
  for (auto& price : {goldCost, diamondCost})
    price->SetText(std::to_string(std::int64_t{data->Cost} * count));
}

bool MultiShopItemInfo::IsWithinLimit() {
  SCRIPTED(MultiShopItemInfo, IsWithinLimit);
  const std::int64_t owned = std::max(0, BagDataManager::Instance().GetItemNum(_ShopData->ID));
  // -1 means no limit. With a limit of 10 and 8 owned, 2 more pass and 3 are refused with a tip.
  if (mLimit == -1 || mCount + owned <= mLimit) return true;
  TopUI::Instance().ShowTip(kNoMoreOfThese);
  return false;
}

void MultiShopItemInfo::OnBuy() {
  SCRIPTED(MultiShopItemInfo, OnBuy);
  IsWithinLimit();
}

void MultiShopItemInfo::onEnsure(bool ensure) { SCRIPTED(MultiShopItemInfo, onEnsure, ensure); }

void MultiShopItemInfo::onResult(bool result) {
  SCRIPTED(MultiShopItemInfo, onResult, result);
  if (!result) return;
  TopUI::Instance().ShowTip(Texts::kItIsYours);
  onBuyFinish.Run("MultiShopItemInfo.onBuyFinish");
}
