/*
 * Plays a prize draw on three reels, for gold or diamonds. A pull of the lever or a tap on a
 * button runs through Spin, which checks that the draw may start and hands it to the script.
 * BeginTurn sets the reels rolling, and each reel, when it stops, gets its prize from rewardIds
 * written into its centre entry. The third reel's stop leads to ShowReward after a short delay.
 * m_bIsTurning spans the turn until a miss is told or RewardCallback runs, and keeps tabs, draws
 * and the close button from acting meanwhile.
 */
#include "client/core/game.hpp"
#include "client/core/texts.hpp"
#include "client/draws/reel.hpp"
#include "client/model/pay/vip_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/base/held.hpp"
#include "engine/base/random.hpp"

using namespace Qm;

// Three reels and a lever. Lua sends the requests and drives the reels.
class LuckyDrawWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void InitData(int tabIndex);
  void OnTabChange();
  void OnDragBar();             // draws once
  void OnClickOK();             // draws five times
  bool CanPay(int spins);       // if not, tells the player
  void RequestSpin(int spins);  // implemented in Lua
  void BeginTurn();
  void OnSelectOne(Args pars);
  void OnSelectTwo(Args pars);
  void OnSelectThree(Args pars);
  void FillItem(Node* go, int id);
  void ShowReward(Args pars);
  void RewardCallback();
  void OnClickClose();
  bool GotRewardByIdNum(int id);
  void FillReward();
  void AddVirtualReward();

  Held<LotteryRollBorad> One, Two, Three;
  Ref<Toggle> GoldLucky, GemLucky;
  // LotCount tells ShowReward where the winnings are: 1 means RewardDic, another value the two
  // arrays.
  int TabType = 0, CostOnce = 0, CostMore = 0, LotCount = 1;
  Ref<Label> CostLabOnce, CostLabMore, LeftFreeTime;
  Ref<Sprite> SprOnce, SprMore, m_btnCloseSpr, m_btnChouSpr;
  Ref<Node> BtnBar;
  Ref<SpriteAnimation> SprAni;
  std::vector<int> Ids, rewardIds;  // items on each reel; items they stop on
  std::map<int, int> RewardDic;     // won by one spin
  std::vector<int> RewardIdArr, RewardNumArr;
  bool m_bIsTurning = false, IsBagFull = false, IsBoy = false;

 private:
  static constexpr int kGoldTab = 1, kDiamondTab = 2, kManySpins = 5;
  void FillReel(LotteryRollBorad& reel, int id, const Args& stop);
  void Spin(int spins);
};
CLASS(LuckyDrawWindow, UIWindow);
FIELDS(LuckyDrawWindow, One, Two, Three, GoldLucky, GemLucky, TabType, CostOnce, CostMore, LotCount,
       CostLabOnce, CostLabMore, LeftFreeTime, SprOnce, SprMore, m_btnCloseSpr, m_btnChouSpr, BtnBar, SprAni,
       Ids, rewardIds, RewardDic, RewardIdArr, RewardNumArr, m_bIsTurning, IsBagFull, IsBoy);

void LuckyDrawWindow::OnOpen(Args pars) {
  SCRIPTED(LuckyDrawWindow, OnOpen, pars);
  const std::string back = "Mask/Background/";
  GoldLucky = GetChildComponent<Toggle>(back + "Title/Toggle1");
  GemLucky = GetChildComponent<Toggle>(back + "Title/Toggle2");
  CostLabOnce = GetChildComponent<Label>(back + "Cost/Cost");
  CostLabMore = GetChildComponent<Label>(back + "BtnChou/cost");
  LeftFreeTime = GetChildComponent<Label>(back + "LeftTimes");
  SprOnce = GetChildComponent<Sprite>(back + "Cost/diamonds");
  SprMore = GetChildComponent<Sprite>(back + "BtnChou/Sprite");
  m_btnChouSpr = GetChildComponent<Sprite>(back + "BtnChou");
  m_btnCloseSpr = GetChildComponent<Sprite>(back + "ButtonClose");
  BtnBar = GetChild(back + "RockBar/bar");
  SprAni = BtnBar->Get<SpriteAnimation>();
  SprAni->Pause();
  // Once built, the reels stay in the fields, so a later opening of the same window skips this.
  if (!One) {
    for (auto* reel : {&One, &Two, &Three}) *reel = std::make_shared<LotteryRollBorad>();
    One->Init(GetChild(back + "Bord/One"), {this, &LuckyDrawWindow::OnSelectOne});
    Two->Init(GetChild(back + "Bord/Two"), {this, &LuckyDrawWindow::OnSelectTwo});
    Three->Init(GetChild(back + "Bord/Three"), {this, &LuckyDrawWindow::OnSelectThree});
  }
  for (auto& tab : {GoldLucky, GemLucky}) tab->SetChange({this, &LuckyDrawWindow::OnTabChange});
  OnTap(back + "BtnChou", {this, &LuckyDrawWindow::OnClickOK});
  OnTap(back + "ButtonClose", {this, &LuckyDrawWindow::OnClickClose});
  for (const char* once : {"RockBar/bar", "Cost"}) OnTap(back + once, {this, &LuckyDrawWindow::OnDragBar});
  TopUI::Instance().HideHorseLamp();
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  IsBoy = RoleManager::Instance().SelfData()->Gender == Gender::Boy;
  InitData(TabType = kDiamondTab);
}

void LuckyDrawWindow::InitData(int tabIndex) {
  SCRIPTED(LuckyDrawWindow, InitData, tabIndex);
  // An empty list blocks Spin, so no draw can start on the new tab until its items are filled in.
  Ids.clear();
}

void LuckyDrawWindow::OnTabChange() {
  SCRIPTED(LuckyDrawWindow, OnTabChange);
  const Toggle* chosen = Toggle::Current();
  const int tab = chosen == GoldLucky.get() ? kGoldTab : kDiamondTab;
  // A tab that is already shown must not be loaded again, as that would clear its items.
  if (chosen && chosen->Value() && !m_bIsTurning && tab != TabType) InitData(TabType = tab);
}

void LuckyDrawWindow::OnDragBar() {
  SCRIPTED(LuckyDrawWindow, OnDragBar);
  Spin(1);
}

void LuckyDrawWindow::OnClickOK() {
  SCRIPTED(LuckyDrawWindow, OnClickOK);
  Spin(kManySpins);
}

void LuckyDrawWindow::Spin(int spins) {
  // CanPay comes last because it may open a message box; during a turn or without items the tap is
  // simply ignored.
  if (!m_bIsTurning && !Ids.empty() && CanPay(spins)) RequestSpin(spins);
}

void LuckyDrawWindow::RequestSpin(int spins) { SCRIPTED(LuckyDrawWindow, RequestSpin, spins); }

bool LuckyDrawWindow::CanPay(int spins) {
  SCRIPTED(LuckyDrawWindow, CanPay, spins);
  const auto me = RoleManager::Instance().SelfData();
  const bool inGold = TabType == kGoldTab;
  const int free = inGold ? VipManager::Ins().GoldTurns : VipManager::Ins().GemTurns;
  // Free turns are used up before money is counted: with 2 free turns and a CostOnce of 100, five
  // spins need 100 * (5 - 2) = 300.
  if (free >= spins || (inGold ? me->Gold : me->Diamond) >= CostOnce * (spins - free)) return true;
  Box::Tell(inGold ? Texts::kTooLittleGold : Texts::kTooFewDiamonds);
  return false;
}

void LuckyDrawWindow::BeginTurn() {
  SCRIPTED(LuckyDrawWindow, BeginTurn);
  constexpr int kSpinSound = 2031;
  SprAni->SetPrefix("yaogan");
  SprAni->PlayOnce();
  m_bIsTurning = true;
  // A stronger kick rolls for longer. BeginRoll turns these into -2000, -3000 and -4000 units per
  // second, and at the default loss of 20 per step they take 98, 148 and 198 steps to reach the
  // minimum speed of 50.
  One->BeginRoll({0, -200});
  Two->BeginRoll({0, -300});
  Three->BeginRoll({0, -400});
  SoundController::Instance->PlaySoundEffect(kSpinSound);
}

void LuckyDrawWindow::FillReel(LotteryRollBorad& reel, int id, const Args& stop) {
  // The reel stops at whatever entry comes next; the prize is written over that entry and the
  // others are refilled from Ids. The index is passed on so that the refill leaves the prize
  // alone.
  FillItem(stop.Get<Node*>(0), id);
  reel.ResetIdList(Ids, stop.Get<int>(1));
}

void LuckyDrawWindow::OnSelectOne(Args pars) {
  SCRIPTED(LuckyDrawWindow, OnSelectOne, pars);
  // rewardIds must hold all three prizes before the reels stop, or at() throws.
  FillReel(*One, rewardIds.at(0), pars);
}

void LuckyDrawWindow::OnSelectTwo(Args pars) {
  SCRIPTED(LuckyDrawWindow, OnSelectTwo, pars);
  FillReel(*Two, rewardIds.at(1), pars);
}

void LuckyDrawWindow::OnSelectThree(Args pars) {
  SCRIPTED(LuckyDrawWindow, OnSelectThree, pars);
  FillReel(*Three, rewardIds.at(2), pars);
  // The reward waits for this reel alone, so it has to be the last to stop.
  Game::Instance()->DelayTime(1.5f, {this, &LuckyDrawWindow::ShowReward});
}

void LuckyDrawWindow::FillItem(Node* go, int id) {
  SCRIPTED(LuckyDrawWindow, FillItem, go, id);
  // Any reel would do, as its FillItem touches only the node it is given.
  One->FillItem(go, id);
}

void LuckyDrawWindow::ShowReward(Args pars) {
  SCRIPTED(LuckyDrawWindow, ShowReward, pars);
  constexpr int kNothingWon = 2059, kRewardSound = 2032;
  // The delay may run out after the window has closed.
  if (!IsOpen()) return;
  // A miss ends the turn here, since no reward window opens to call RewardCallback.
  if (LotCount == 1 ? RewardDic.empty() : RewardIdArr.empty()) {
    m_bIsTurning = false;
    return Box::Tell(kNothingWon);
  }
  const MethodCallback1 seen{this, &LuckyDrawWindow::RewardCallback};
  UIManager::OpenWindow("ShowRewardWindow",
                        LotCount == 1 ? Args{RewardDic, seen} : Args{RewardIdArr, RewardNumArr, seen});
  UIManager::OpenWindow("MaskWindow");
  SoundController::Instance->PlaySoundEffect(kRewardSound);
}

void LuckyDrawWindow::RewardCallback() {
  SCRIPTED(LuckyDrawWindow, RewardCallback);
  constexpr int kBagIsFull = 2070;
  m_bIsTurning = false;
  if (IsBagFull) Box::Tell(kBagIsFull);
}

void LuckyDrawWindow::OnClickClose() {
  SCRIPTED(LuckyDrawWindow, OnClickClose);
  if (m_bIsTurning) return;
  LotCount = 1;
  for (auto& reel : {One, Two, Three}) reel->Release();
  UIManager::ReturnOpenWindow();
}

bool LuckyDrawWindow::GotRewardByIdNum(int id) {
  SCRIPTED(LuckyDrawWindow, GotRewardByIdNum, id);
  return id == 1;
}

void LuckyDrawWindow::FillReward() {
  SCRIPTED(LuckyDrawWindow, FillReward);
  std::size_t next = 0;
  // -1 matches no index, so every entry of a reel, the centre included, gets that reel's prize.
  // The list is as long as Ids, which keeps the number of entries.
  for (auto& reel : {One, Two, Three}) reel->ResetIdList(std::vector(Ids.size(), rewardIds.at(next++)), -1);
}

// A miss shows three different items, if the reels have enough.
void LuckyDrawWindow::AddVirtualReward() {
  SCRIPTED(LuckyDrawWindow, AddVirtualReward);
  constexpr std::size_t kReels = 3;
  const int count = static_cast<int>(Ids.size());
  for (int drawn : DistinctRandomNumbers(count, count)) {
    const int id = Ids[static_cast<std::size_t>(drawn)];
    // Items already in rewardIds count towards the three. Repeats are recognised by item, not by
    // position: Ids {7, 7, 9} yields just 7 and 9, in either order.
    if (rewardIds.size() < kReels && !std::ranges::count(rewardIds, id)) rewardIds.push_back(id);
  }
  // Fills up when there are too few different items: {9, 7} from above becomes {9, 7, 7}. With no
  // items there is no Ids[0] to repeat.
  if (count) rewardIds.resize(kReels, Ids[0]);
}
