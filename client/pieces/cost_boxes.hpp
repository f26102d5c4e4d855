#pragma once
// Boxes that ask before something is paid.
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/payment.hpp"
#include "client/ui/ui_window.hpp"

// Opened with [text, item code]: offers to buy a missing item.
class ItemPurchaseMessageBox : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onEnsure(Node* param);  // implemented in Lua
  void onCancel(Node* param);

  std::string mMessage;
  int mItemID = 0;
};

// Asks for consent to a price. Opened with [text, callback, diamonds, gold]. Calls back only on yes.
class MessageHintWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnOKClick();
  void OnCancelClick();

  std::string m_ShowText;
  OnBoolChange m_CallBack;
  int needDiamondsNum = 0, needGoldNum = 0;
};

// Opened with [callback]: exchanges diamonds for gold, in one of three amounts. [callback, text, take] also
// shows today's offer.
class MoneyExchangeWindow : public UIWindow {
 public:
  // Shows the text `shortage`, then offers gold if on sale.
  static void Offer(int shortage, MethodCallback1 changed);
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnExchange();
  void OnCancel();
  void onShopBuyRes(const Bytes& ms);

  MethodCallback1 m_OnMoneyChange;

 private:
  static ShopDataManager::Entry Gold();
  std::vector<Ref<Toggle>> m_ExchangeItems;
  Purchase purchase;
};
