#pragma once
// Boxes to buy a single item outside the shop.
#include "client/items/item_box.hpp"
#include "client/pieces/payment.hpp"
#include "engine/base/held.hpp"

// Opened with [ShopItem]. Buys up to a hundred packs, then closes.
class ItemBuyWindow : public ItemBox {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onBtnBuyClicked();
  void onItemSendRes(const Bytes& ms);

 private:
  Purchase purchase;
  std::int64_t MaxCount() const override { return 100; }
};

// Opened with [Item, callback or none], and optionally the board's x. Closes, and calls back, once the item
// is in the bag.
class ItemTip2 : public ItemBox {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClickOk();
  void onShopBuyRes(const Bytes& ms);
  void onSelfInfoRes(const Bytes& ms);

  MethodCallback1 _callback;

 private:
  Purchase purchase;
  bool isBought = false;
};

// Opened with [item code]. Buys a room prop in one of three packs. Set up in Lua.
class BuyPropWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onTogChanged();
  void onBtnOkClicked();
  void onBtnCloseClicked();
  void onShopBuyRes(const Bytes& ms);

  int itemCode = 0, currentIndex = 0;
  std::vector<int> globalCfgs;  // pack sizes
  Held<ShopItem> shopItem;
  Held<Item> item;

 private:
  Purchase purchase;
};
