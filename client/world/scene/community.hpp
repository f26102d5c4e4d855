#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

// Resets the volumes when the square is shown.
class Community : public LuaBehaviour {
 public:
  void OnEnable() override;
};

class CommunityBottomWindow : public UIWindow {};  // implemented in Lua

// The shortcuts at the upper right of the community: payment, VIP, daily sign-in, events, draw.
class CommunityFunctionTR : public LuaBehaviour, public Ears {
 public:
  Ref<Button> vipButton, checkButton, firstButton, chargeButton, activityButton, luckyDraw;
  Ref<Sprite> chargeSpr;
  void OnCharge();
  void OnVIP();
  void OnCheck();
  void OnActivity();
  void OnLuckyDraw();
  void Wake() override;
  void Start() override;

 private:
  void ShowChargeButton();
};
