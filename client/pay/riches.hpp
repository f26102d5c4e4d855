#pragma once
#include "client/net/ears.hpp"
#include "client/ui/overlay/top_ui.hpp"

class Button;

// The currency bar of the overlay: gold, diamonds and hearts with the time to the next one, and the small
// purchases behind their buttons. A counter's group is the parent of its label.
class Riches : public RichesLabels, public Ears {
 public:
  static Maybe<Riches> Instance();                 // none before the overlay is loaded
  static void TopUp();                             // same as the diamonds' button
  static void OfferTopUp();                        // asks, then calls TopUp
  static void OfferGold(MethodCallback1 changed);  // same as the gold's button

  // Screens call a Show function, and later its counterpart.
  void ShowWaWaIcon(int _token);  // tokens and diamonds, at the claw machine
  void HideWaWaIcon();
  void SetBuyWaWaCoinCount(int _buyCount);
  void ShowOnlyPhysicalIcon();  // hearts alone
  void RevertPhysicalIcon();

  void Wake() override;
  void OnEnable() override;
  void Update() override;
  void Refresh(Args pars);
  void OnEffect(Args pars);           // [diamonds, gold, hearts have risen]
  void OnRefreshPhysical(Args pars);  // [hearts, the server's time of the next]
  void showTimeLabel(float remainSec);

  // Purchases: riches_purchases.cpp
  void OnGoldClick();
  void OnPhysicalClick();
  void OnDiamondClick();
  void OnBuyWaWaIconClick();
  void onDailyInfoRes(const Bytes& ms);  // offers gold or hearts; implemented in Lua
  void sendBuyMoneyReq();
  void sendBuyTiliReq();
  void onBuyMoneyRes(const Bytes& ms);
  void onBuyTiliRes(const Bytes& ms);
  void onBuyTokenRes(const Bytes& ms);

  static constexpr float kNoCountDown = -999;
  static constexpr int kBuysGold = 1, kBuysHearts = 2;
  Ref<Label> nextTimeLabel, discountLab, wawajiLab;
  Ref<Button> goldButton, diamondButton, physicalButton, discountBtn, wawajiBtn;
  Ref<Button> goldiconButton, diamondiconButton, physicaliconButton, wawajiiconButton;
  int physical = 0;                // hearts
  float remainSec = kNoCountDown;  // seconds to the next heart
  int currentOpType = 0;           // why daily info was requested
  int BuyWaWaCount = 0;            // purchases of tokens today
  MethodCallback1 whenExchanged;   // called after the next purchase of gold
  int offeredPrice = -1;           // price of gold or hearts, until the purchase is requested

 private:
  void BindPurchases();
  void ShowDiscountCards(Args pars);
  void UpdateOwnHearts();

  std::uint32_t countedAt = 0;  // server time of the last update
  bool _isShowDicount = false;
  int curgold = 0, curdiamond = 0;
  bool firstignore = true;  // the initial amounts are no gain
};
