#pragma once
// Buying one thing where it is needed, outside the shop.
#include "client/items/item_box.hpp"
#include "client/pieces/payment.hpp"
#include "engine/base/held.hpp"

// Opened with [ShopItem]: up to a hundred of it. It closes when they are bought.
class ItemBuyWindow : public ItemBox {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onBtnBuyClicked();
  void onItemSendRes(const Bytes& ms);

 private:
  Purchase purchase;
  std::int64_t Most() const override { return 100; }
};

// Opened with [Item, callback or none] and perhaps the board's x. It closes, and calls back, when the goods
// are in the bag.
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

// Opened with [item code]: a room prop in one of three packs. The scripts set it up.
class BuyPropWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onTogChanged();
  void onBtnOkClicked();
  void onBtnCloseClicked();
  void onShopBuyRes(const Bytes& ms);

  int itemCode = 0, currentIndex = 0;
  std::vector<int> globalCfgs;  // the sizes of the packs
  Held<ShopItem> shopItem;
  Held<Item> item;

 private:
  Purchase purchase;
};
