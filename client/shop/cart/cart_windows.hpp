#pragma once
#include "client/pieces/payment.hpp"
#include "client/shop/cart/cart_item.hpp"
#include "client/shop/cart/shop_selection.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// Base of the cart and the saved look: items, a coupon, and the total price. Drawn in Lua
// (content/scripts/shop/cart.lua).
class CheckoutWindow : public UIWindow {
 public:
  static constexpr int kOfABaby = 1;  // `shoptype` of a baby's cart
  Ref<Button> returnBtn, pay;
  Ref<Label> paymentDiamondPrice, goldPrice, cutoffCard, totalCutOffCard, cutOffGradeLab;
  Ref<Grid> grid;
  Ref<Node> cartItemPfb, DoubleCost, OneCost;
  Ref<DropDown> popUpList;

  std::map<int, ShopDataManager::Entries> _ShopList;  // shop entries by item
  std::map<int, int> _SelectItems;                    // counts by shop id
  std::map<int, int> buyItems;                        // counts by item
  ShopSelection _AskSelectItems;
  int _CostGold = 0, _CostDiamond = 0;
  float cutOffGrade = 1;
  int sendNeedLevel = 0, shoptype = 0;
  bool waiteMsg = false;  // a purchase is pending

  // Coupons
  std::vector<std::shared_ptr<Item>> _CutoffItems;
  std::vector<unsigned> _CanUseCutoff;
  Held<Item> _CutOfItem;
  int _SelectCutoffIndex = 0, _CutOffCardId = 0, CutoffCardValue = 0;

  std::vector<Ref<CartItem>> AddLines(std::vector<int> itemIds);
  void OnCartItemButton(Args pars);
  void OnCartItemNumChange(Args pars);
  void OnCartItemDelete(Value obj);
  void UpdateTotals();
  bool IsCouponApplied();
  void SendPurchase();
  void OnReturn();

  // Implemented in Lua
  void UpdateCart(bool repos);
  void OnSelectCutoffCart();
  void OnPay();
  void Wear(std::vector<int> itemIds);

 protected:
  virtual void RemoveItem(int itemId) = 0;               // called when an item's line is removed
  bool HandlePurchaseResult(Qm::ret_error_code result);  // true if this purchase succeeded
  bool HandlePurchaseAnswer(const Bytes& answer);  // like HandlePurchaseResult, but ignores other purchases
  void Leave(const std::string& tip, MsgAction news);
  Payment payment;

 private:
  void Choose(const ShopItem& entry, int count, const std::string& words);
  std::vector<int> basket;  // the requested shop ids
};

class CartWindow : public CheckoutWindow {
 public:
  Ref<Button> sendOut, askFor, Wish;
  Ref<Toggle> ticket;
  std::vector<Ref<CartItem>> _CartItems;
  bool guide10010 = false;

  void OnInit() override;
  void OnClose() override;
  bool CheckHasItem();  // true if an item cannot be given away
  bool CanBeSent();     // if not, shows the reason
  void OnSendOut();
  void ReturnCallBack(bool b);
  void onShopBuyRes(const Bytes& ms);
  void onBabyAvatarBuyRes(const Bytes& ms);

  // Implemented in Lua
  void OnOpen(Args pars) override;
  void InitElement();
  void OnAskFor();
  void OnClickWish();

 private:
  void RemoveItem(int itemId) override;
};

// The tried-on outfit of the player or a baby, which is put on once bought.
class CartSaveWindow : public CheckoutWindow {
 public:
  std::vector<Ref<CartItem>> _saveItems;
  int babyid = 0;
  std::vector<int> savelist;

  void OnInit() override;
  void onShopBuyRes(const Bytes& ms);
  void onBabyAvatarBuyRes(const Bytes& ms);

 private:
  void RemoveItem(int itemId) override;
};
