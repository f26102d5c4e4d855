#pragma once
#include "client/model/session/awaited_answer.hpp"
#include "client/pieces/payment.hpp"
#include "client/protocol/records/friends.hpp"
#include "client/shop/cart/shop_selection.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class TrottingHorseLamp;

// Shared by giving and asking: choice of a friend, a message, and the price.
class FriendChoiceWindow : public UIWindow {
 public:
  static constexpr int kNobody = -1;
  ShopSelection _SelectItems;
  std::string message;
  Ref<InputField> inputMessage;

  void FillFriends();
  void FillFriendInfo(Node* cell, std::shared_ptr<Qm::FriendInfo> info);
  void OnSelectFriend();
  void OnClickInputMessage();
  void FillGifts();
  virtual void UpdateCart(bool repos);

 protected:
  void SetUpWindow(Callback<void()> send, Callback<void()> cancel);
  void SetSelection(const Value& value);
  void Finish();  // called once the gift or request is sent
  virtual int& Chosen() = 0;

 private:
  std::vector<Ref<Node>> cells;
};

// Sends a gift to a friend. Opened with [0, the cart's selection] or [1, id of a sale's offer].
class GiftGiving : public FriendChoiceWindow {
 public:
  static constexpr int kCart = 0, kOffer = 1;
  int gifttype = kCart, giftzhekouid = 0, m_iChooseFriendId = kNobody;
  unsigned _CostDiamond = 0, _CostGold = 0;  // checked before sending, when a script sets them

  void OnInit() override;
  void OnOpen(Args param) override;
  void OnClose() override;
  void InitUI();
  void UpdateCart(bool repos) override;
  void OnClickGiftGiving();
  void OnSendRes(const Bytes& ms);
  void OnClickCloseGiftGivingUI();

 private:
  int& Chosen() override { return m_iChooseFriendId; }
  void SendCartAsGift(const Qm::FriendInfo& receiver);
  void SendOfferAsGift(const Qm::FriendInfo& receiver);
  Payment payment;  // the cart's payment
};

// Asks a friend to buy the cart's items. Opened with [the cart's selection].
class AskForGift : public FriendChoiceWindow {
 public:
  int m_iChooseFriendID = kNobody;
  Ref<TrottingHorseLamp> trottingHorseLamp;

  void OnInit() override;
  void OnOpen(Args param) override;
  void OnClose() override;
  void InitUI();
  void OnClickAskForGift();
  void onAskForGiftRes(const Bytes& ms);
  void OnClickCloseAskGiftUI();

 private:
  int& Chosen() override { return m_iChooseFriendID; }
  AwaitedAnswer awaited;
  Held<Message> asked;  // the pending request
};
