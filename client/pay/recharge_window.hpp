#pragma once
#include "client/pay/recharge_items.hpp"
#include "client/pay/reward_entries.hpp"
#include "client/ui/ui_window.hpp"

class TweenPosition;

// Products for real money, and on a second panel the VIP levels, filled in Lua
// (content/scripts/pay/recharge_window.lua). Opened with [panel].
class RechargeWindow : public UIWindow {
 public:
  static constexpr int kProducts = 1, kVip = 2;
  static constexpr int kFirstOutside = 2;       // first `plantform` of products from other platforms
  static constexpr float TABLE_DISTANCE = 684;  // distance from one level's page to the next

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void setPanel(int idx);
  void sendRechargeInfoReq();
  void showRechargeItems(std::vector<std::string> rechargedIds);
  bool MonthDay(int seconds);  // true if `seconds` reach past midnight
  void TurnPage(int levels);

  void onBtnCloseClicked();
  void onBtnVipClicked();
  void onBtnRechargeClicked();
  void onBtnGetClicked();
  void onBtnPrevClicked();
  void onRechargeItemClicked();
  void onLumoRechargeItemClicked();
  void onRewardItemClicked();
  void onVipTwnFinished();
  void OnRetResolve(Args pars);  // for an event that scripts may raise

  // Implemented in Lua
  void onRechargeInfoRes(const Bytes& ms);
  void onVipRewardGetRes(const Bytes& ms);
  void setVipTables();
  void showVipDesc(int vipLevel);
  void showRewardItems(int giftId);
  void onBtnNextClicked();

  static inline int monthCardDay = 0;
  bool isLumoRecharged = false, isLumoLocalRecharged = false, monthCardOverTime = false;
  int selfVipLevel = 0, currentDescLevel = 1;  // level of the player; level of the page
  RechargeWindowItemInfo::List rechargeItemList;
  std::vector<std::shared_ptr<VipWindowItemInfo>> itemList;  // the gift of the page
  Ref<Button> getBtn, prevBtn, nextBtn;
  Ref<TweenPosition> vipTwn;

 private:
  void AddPlatform(int plantform);
  void SetGetButtonSound();
  std::map<int, Ref<Button>> lumoRechargeItemDict;  // by platform
  bool needReposition = true;
};

// The products of one outside platform. Opened with [its number, whether its double bonus is used].
class LumoLocalRechargeWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  std::vector<RechargeWindowItemInfo::Product> GetPlatformRechargeInfo(int plantform);
  void ShowLumoRechargeItems(std::vector<RechargeWindowItemInfo::Product> products);
  void onRechargeItemClicked();
  void CloseWindow();

  int selectLumoPlatform = 0;
  bool isLumoLocalRecharged = false;
  RechargeWindowItemInfo::List rechargeItemList;
};

// Blocks the screen while the store handles a purchase, in editions that allow one at a time.
class RechargeWaiteWindow : public UIWindow {};
