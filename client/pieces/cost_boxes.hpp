#pragma once
// Boxes that ask before something is paid.
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/payment.hpp"
#include "client/ui/ui_window.hpp"

// Opened with [text, item code]: the item is missing, and may be bought.
class ItemPurchaseMessageBox : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onEnsure(Node* param);  // by the scripts
  void onCancel(Node* param);

  std::string mMessage;
  int mItemID = 0;
};

// Opened with [text, callback, diamonds, gold]. Only a yes is called back.
class MessageHintWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnOKClick();
  void OnCancelClick();

  std::string m_ShowText;
  OnBoolChange m_CallBack;
  int needDiamondsNum = 0, needGoldNum = 0;
};

// Opened with [callback]: gold for diamonds, in one of three amounts. Today's offer may stand below, as
// [its words, what takes it].
class MoneyExchangeWindow : public UIWindow {
 public:
  // To a player who lacks gold, with the text that says so.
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
