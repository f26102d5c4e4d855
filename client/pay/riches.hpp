#pragma once
#include "client/net/ears.hpp"
#include "client/ui/overlay/top_ui.hpp"

class Button;

// The currency bar of the overlay: gold, diamonds and hearts with the time to the next one, and the small
// purchases behind their buttons. A counter's group is the parent of its label.
class Riches : public RichesLabels, public Ears {
 public:
  static Maybe<Riches> Instance();  // none before the overlay is loaded
  static void TopUp();              // as the diamonds' button: for "not enough diamonds" anywhere
  static void OfferTopUp();         // asks first
  static void OfferGold(MethodCallback1 changed);  // as the gold's button; `changed` follows an exchange

  // Screens switch these in pairs.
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
  void onDailyInfoRes(const Bytes& ms);  // the scripts make the offer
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
  float remainSec = kNoCountDown;  // to the next one
  int currentOpType = 0;           // what today's counts were asked for
  int BuyWaWaCount = 0;            // purchases of tokens today
  MethodCallback1 whenExchanged;   // for the offer of gold that comes next
  int offeredPrice = -1;           // of gold or hearts, until it is paid

 private:
  void BindPurchases();
  void ShowDiscountCards(Args pars);
  void ShowOwnHearts();

  std::uint32_t countedAt = 0;  // server time
  bool _isShowDicount = false;
  int curgold = 0, curdiamond = 0;
  bool firstignore = true;  // what the player comes with is no gain
};
