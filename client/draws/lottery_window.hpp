#pragma once
#include "client/pieces/payment.hpp"
#include "client/protocol/records/items.hpp"
#include "client/ui/ui_window.hpp"

// The stops of the lottery's light, in their order. The parent of each is a cell, named by its number.
class LotteryRoutine : public LuaBehaviour {
 public:
  std::vector<Ref<Node>> Routine;
};

// A board of prizes, of which the server draws one or five.
class LotteryWindow : public UIWindow {
 public:
  static constexpr int kCells = 19, kWinSound = 2019;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDestroy() override;
  void InitElement();
  void RequestLotteryInfo();
  void OnLotteryInfoRes(const Bytes& ms);
  void UpdateUILable();
  void UpdateRight();  // fills the list of winners
  void CountTimeDown(Args pars);
  Routine ShowTimeGo();
  void OnClickOne();
  void OnClickFive();
  void RequestLottery(bool isFive);
  void OnCloseWindow();
  void OnClickLotteryShop();
  void OnClickShowTips(Node* go);
  void OnRefreshJiFen(Args pars);
  void OnRePosEffect(Args pars);  // ends the draw's animation
  void OnRetResolve(Args pars);   // for an event that only scripts can raise
  void OnLotteryInfoRefresh(Args pars);
  void OnTryOnSuit(Args pars);

  // Implemented in Lua
  void TryOnSuit();
  void UpdateLeft();  // fills the cells
  void OnLotteryRes(const Bytes& ms);

  // The lights: lottery_lights.cpp
  Routine LuckyGo();
  Routine ShowFly();
  void ShowFiveRangeReward(std::vector<int> ids, bool isReward);
  void ClearEffectStatus();

  int iFreeCount = 0, iNextFreeCDTime = 0, iRangeCount = 13;
  int iOneCost = 0, iFiveCost = 0, iOneFen = 0, iFiveFen = 0;
  Ref<Node> LotteryRoot, BtnGerm, FreeCount, TimeCount, LotteryEffectGo;
  Ref<Button> BtnOne, BtnFive, BtnLotteryShop, BtnReturn;
  Ref<Label> LabOneCost, LabFiveCost, LabFreeCost, LabLangue, LabMyJiFen, labFreeCount, labCDTime;
  Ref<LotteryRoutine> LotteryPath;
  std::vector<Ref<Node>> LotteryIconGos, LotteryEffectGos, LotteryEffectTargetGos, BoxCliderGos;  // by cell
  std::vector<Ref<Node>> LotteryInfoGos;
  std::vector<std::shared_ptr<Qm::LotteryLog>> LotteryLogLst;
  std::vector<int> ShowIds, ShowNums;
  std::vector<int> LotteryJackPot, RewardIds, RewardNums;  // result of a draw: cells, items, counts
  std::vector<int> TryOnSuitIdLst, LotteryItemIds;
  bool Isboy = false, IsLotterying = false, IsFive = false, IsRepeating = false;

 private:
  void ShowPrice(bool isFree);
  void ShowFreeCount();
  void EnableDrawButtons(bool on);
  void ShowMissedPrizes(const std::vector<std::shared_ptr<Qm::LotteryLog>>& winners);
  bool KnowsPrizes() const;
  void MoveLightTo(Node& stop, int margin);
  Routine RunLightToPrize();
  Routine FlashRandomCells();
  Routine ShowWin();
  void HandleAnswer(const Bytes& ms);
  Payment payment;
  bool hasLostAnswer = false;
  std::vector<int> petsBefore;  // prizes on the board that were owned pets before the draw
};
