#pragma once
#include "client/model/shop/shop_item.hpp"
#include "client/shop/shelves/shelf_cell.hpp"
#include "engine/base/held.hpp"

// A shop entry. A tap tries it on, its price button adds it to the cart.
class ShopItemInfo : public ShelfCell {
 public:
  Ref<Label> goldCost, diamondCost, hotNewLab, labObtain, babystarlabel;
  Ref<Sprite> hotNewSpr;
  Ref<Button> buy;
  Ref<Node> goldIcon, diamondIcon, babystar, _Temp, _FlyPanel;
  Held<ShopItem> _ShopData;
  MethodCallback2 _OnSelect;

  void Wake() override;
  void OnClick() override;
  // Implemented in Lua.
  void SetData(std::shared_ptr<ShopItem> data, MethodCallback2 selectItem, Node* flyPanel, int babyid);

  void onBuyClicked();
  virtual void OnBuy();
  void TweenFinish();

 private:
  void Fly();
};

// A cell of the boutique. Marked if tried on, or, for items that cannot be tried on, if tapped last.
class ShopFineItem : public ShopItemInfo {
 public:
  int putOnId = 0;
  void OnRefreshSelect(Args obj) override;
  void OnDestroy() override;
};

// Sells `count` pieces at once, up to the `limit` that a player may own.
class MultiShopItemInfo : public ShopItemInfo {
 public:
  Ref<Label> countLabel;
  CallbackList<> onBuyFinish;
  int mCount = 0, mLimit = -1;

  void SetData(std::shared_ptr<ShopItem> data, int count, int limit);
  void OnBuy() override;
  bool IsWithinLimit();        // if not, shows a tip
  void onEnsure(bool ensure);  // implemented in Lua
  void onResult(bool result);
};
