/*
 * Runs the lottery board: it shows the prizes, prices and free draws, sends draw requests and
 * deals with their answers. OnOpen calls InitElement to look up the parts, and the draw buttons
 * work once OnLotteryInfoRes has stored the prizes. A click goes through RequestLottery, which
 * sets IsLotterying; that flag blocks further draws and closing until OnRePosEffect resets the
 * board. HandleAnswer sorts the answers to draws, and a lost one is made good from the list of
 * winners. A one-second timer counts down to the next free draw.
 */
#include "client/draws/lottery_window.hpp"

#include "client/core/texts.hpp"
#include "client/draws/lottery_marquee.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/sound/sound_controller.hpp"

using namespace Qm;

CLASS(LotteryRoutine, LuaBehaviour);
FIELDS(LotteryRoutine, Routine);
CLASS(LotteryWindow, UIWindow);
FIELDS(LotteryWindow, iFreeCount, iNextFreeCDTime, iRangeCount, iOneCost, iFiveCost, iOneFen, iFiveFen,
       LotteryRoot, BtnGerm, FreeCount, TimeCount, LotteryEffectGo, BtnOne, BtnFive, BtnLotteryShop,
       BtnReturn, LabOneCost, LabFiveCost, LabFreeCost, LabLangue, LabMyJiFen, labFreeCount, labCDTime,
       LotteryPath, LotteryIconGos, LotteryEffectGos, LotteryEffectTargetGos, BoxCliderGos, LotteryInfoGos,
       LotteryLogLst, ShowIds, ShowNums, LotteryJackPot, RewardIds, RewardNums, TryOnSuitIdLst,
       LotteryItemIds, Isboy, IsLotterying, IsFive, IsRepeating);

namespace {
const std::string kBoard = "Mask/LuckyItemContainer", kOne = kBoard + "/Button/BtnOne",
                  kFive = kBoard + "/Button/BtnFive", kWinners = "Mask/Board/DragabelPanel/Grid";
constexpr int kFree = 2220, kDrawSound = 2018;

// The player's own data must be loaded, as the pointer is followed without a check.
RoleData& Me() { return *RoleManager::Instance().SelfData(); }
}  // namespace

void LotteryWindow::OnInit() {
  SCRIPTED(LotteryWindow, OnInit);
  Listen<CS_PacketLotteryInfoRes>({this, &LotteryWindow::OnLotteryInfoRes});
  // Draw answers go to HandleAnswer first, which passes only real ones on to OnLotteryRes.
  payment.Watch<CS_PacketLotteryRes>(*this, {this, &LotteryWindow::HandleAnswer});
  Listen(MH_LotteryShop, MA_LotteryShop, {this, &LotteryWindow::OnRefreshJiFen});
  Listen(MH_LotteryEffect, MA_lotteryEffect, {this, &LotteryWindow::OnRePosEffect});
  Listen(MH_Pet, MA_PetResolve, {this, &LotteryWindow::OnRetResolve});
  Listen(MH_LotteryRefresh, MA_LotteryRefresh, {this, &LotteryWindow::OnLotteryInfoRefresh});
  Listen(MH_LotteryTryOn, MA_TryOnLottery, {this, &LotteryWindow::OnTryOnSuit});
}

void LotteryWindow::OnOpen(Args pars) {
  SCRIPTED(LotteryWindow, OnOpen, pars);
  // CountTimeDown checks this node to stop once the window is hidden.
  LotteryRoot = Root;
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  TopUI::Instance().HideHorseLamp();
  UIWindow::OnOpen(pars);
  Isboy = Me().Gender == Gender::Boy;
  UIManager::OpenWindow("RoleBoardWindow", {RoleData::CreateFormGender(Me().Gender, Me().DefaultAvatar)});
  NameBoradController2::Hide();
  ClientMsgDispatcher::Instance().Dispatch(MH_ShowLotteryTaiZi, MA_ShowLotteryTaiZi, {true});
  InitElement();
}

void LotteryWindow::OnClose() {
  SCRIPTED(LotteryWindow, OnClose);
  NameBoradController2::Show();
  UIManager::CloseWindow("RoleBoardWindow");
  ClientMsgDispatcher::Instance().Dispatch(MH_ShowLotteryTaiZi, MA_ShowLotteryTaiZi, {false});
}

void LotteryWindow::OnDestroy() {
  SCRIPTED(LotteryWindow, OnDestroy);
  // The timer calls into this window, so it must be gone before the window is.
  TimerManager::Instance().DelTimer({this, &LotteryWindow::CountTimeDown});
  UIWindow::OnDestroy();
}

void LotteryWindow::InitElement() {
  SCRIPTED(LotteryWindow, InitElement);
  BtnOne = GetChildComponent<Button>(kOne);
  BtnFive = GetChildComponent<Button>(kFive);
  BtnLotteryShop = GetChildComponent<Button>("Mask/Panel/BtnShop");
  BtnReturn = GetChildComponent<Button>("Mask/TopLeft/Return");
  LabOneCost = GetChildComponent<Label>(kOne + "/LabCost");
  LabFiveCost = GetChildComponent<Label>(kFive + "/LabCost");
  LabFreeCost = GetChildComponent<Label>(kOne + "/Label_Free");
  LabLangue = GetChildComponent<Label>(kOne + "/Label_fen");
  LabMyJiFen = GetChildComponent<Label>("Mask/BottomRight/Others/SprTitle/fenLab");
  BtnGerm = GetChild(kOne + "/Sprite");
  FreeCount = GetChild(kBoard + "/LabelContainer/FreeCount");
  labFreeCount = FreeCount->Need("freeLab")->Need<Label>();
  TimeCount = GetChild(kBoard + "/LabelContainer/TimeCount");
  labCDTime = TimeCount->Need("timeLab")->Need<Label>();
  LotteryEffectGo = GetChild(kBoard + "/LuckySpr");
  LotteryPath = GetChildComponent<LotteryRoutine>(kBoard);
  // Starts after the cells already collected: the first opening adds 1 to kCells, a later one adds
  // none. The lists stay in step, with cell n at index n - 1. A second lookup could also miss
  // boxCollider, as that node's name may by then be an item code, which OnClickShowTips reads.
  for (int number = static_cast<int>(BoxCliderGos.size()) + 1; number <= kCells; ++number) {
    const std::string path = Format("{0}/{1}", kBoard, number);
    auto cell = GetChild(path);
    LotteryIconGos.emplace_back(cell->Find("SprBg"));
    LotteryEffectGos.emplace_back(cell->Find("LuckyLight"));
    LotteryEffectTargetGos.emplace_back(cell->Find("fx_fangkuai"));
    BoxCliderGos.emplace_back(cell->Find("boxCollider"));
    OnTap(path + "/boxCollider", {this, &LotteryWindow::OnClickShowTips});
  }
  MoveLightTo(*LotteryPath->Routine.at(0), 0);
  LotteryEffectGo->SetActive(false);
  iOneCost = Helper::GetGlobalConfig("LOTTERY_COST1");
  iFiveCost = Helper::GetGlobalConfig("LOTTERY_COST5");
  iOneFen = Helper::GetGlobalConfig("LOTTERY_POINT");
  iFiveFen = Helper::GetGlobalConfig("LOTTERY_POINT5");
  OnTap(kOne, {this, &LotteryWindow::OnClickOne});
  OnTap(kFive, {this, &LotteryWindow::OnClickFive});
  OnTap("Mask/Panel/BtnShop", {this, &LotteryWindow::OnClickLotteryShop});
  OnTap("Mask/TopLeft/Return", {this, &LotteryWindow::OnCloseWindow});
  // On a later opening the prizes are still known, so the buttons work at once unless a draw is
  // running.
  EnableDrawButtons(KnowsPrizes() && !IsLotterying);
  const auto request = [this] {
    if (!IsLotterying) RequestLotteryInfo();  // not during a draw: it would reveal the prize
  };
  AskWhileOpen::EachDay(Root, {this, request});
  TryOnSuit();
}

void LotteryWindow::TryOnSuit() { SCRIPTED(LotteryWindow, TryOnSuit); }
void LotteryWindow::UpdateLeft() { SCRIPTED(LotteryWindow, UpdateLeft); }
void LotteryWindow::OnLotteryRes(const Bytes& ms) { SCRIPTED(LotteryWindow, OnLotteryRes, ms); }

void LotteryWindow::HandleAnswer(const Bytes& ms) {
  const auto answer = Message::Read<CS_PacketLotteryRes>(ms);
  const bool isMadeUp =
      payment.End() && answer->lotteryid.empty() && answer->res == ret_error_code::ERROR_NONE;
  if (!isMadeUp) return OnLotteryRes(ms);
  // Ends the draw on the board, since no animation will follow to do it.
  OnRePosEffect({});
  TopUI::Instance().ShowTip(Helper::GetLanguage("lottery_in_bag"), 2);
  hasLostAnswer = true;  // look for the prize among the winners
  RequestLotteryInfo();
}

void LotteryWindow::RequestLotteryInfo() {
  SCRIPTED(LotteryWindow, RequestLotteryInfo);
  Client::Send<CS_PacketLotteryInfoReq>();
}

void LotteryWindow::OnLotteryInfoRes(const Bytes& ms) {
  SCRIPTED(LotteryWindow, OnLotteryInfoRes, ms);
  auto answer = Message::Read<CS_PacketLotteryInfoRes>(ms);
  // An answer with reels set changes nothing on this board.
  if (answer->reels) return;
  iFreeCount = answer->freelottery;
  // The answer brings the whole list of winners, so messages still waiting from the last one would
  // be repeated.
  LotteryHorseLamp::ins->ClearMsg();
  for (auto& win : answer->lotterylog)
    LotteryHorseLamp::ins->AddContent(std::make_shared<LotteryHorseLampMsg>(win));
  iNextFreeCDTime = answer->nextfreesec;
  ShowIds = answer->lotteryid;
  ShowNums = answer->lotterycnt;
  // Must run before LotteryLogLst is replaced, because the old list tells which wins were already
  // known. The flag is cleared as it is read, so the search happens once.
  if (std::exchange(hasLostAnswer, false)) ShowMissedPrizes(answer->lotterylog);
  LotteryLogLst = answer->lotterylog;
  EnableDrawButtons(!IsLotterying);
  UpdateUILable();
  // Asks for the current balance too, which a draw may have changed.
  Client::Send<CS_PacketUpdateMoneyReq>();
  UpdateLeft();
  LotteryPath->node->SetActive(true);
}

// Shows what the player has won since the winners were last read.
void LotteryWindow::ShowMissedPrizes(const std::vector<std::shared_ptr<LotteryLog>>& winners) {
  const auto isOwn = [](auto& win) { return win->usersn == Me().ID; };
  // Takes the player's first entry in the old list as the latest, which relies on the newest wins
  // standing first.
  const auto last = std::ranges::find_if(LotteryLogLst, isOwn);
  std::vector<int> things, counts;
  std::vector<BagData> secondPets;
  for (auto& win : winners) {
    // With a last known win at second 100, an own win at 100 is skipped and one at 105 is shown.
    // With no own win in the old list, all own wins count as new.
    if (!isOwn(win) || (last != LotteryLogLst.end() && win->sec <= (*last)->sec)) continue;
    things.push_back(win->itemcode);
    counts.push_back(win->itemcnt);
    // A pet the player had before the draw is a duplicate, and is offered for resolving after the
    // reward window opens.
    if (std::ranges::count(petsBefore, win->itemcode)) secondPets.push_back({win->itemcode, win->itemcnt});
  }
  if (things.empty()) return;
  UIManager::OpenWindow("CommonRewardWindow", {things, counts});
  PetManager::Instance().openPetResolve(secondPets);
}

// Does more than show: OnClickOne and RequestLottery read whether LabFreeCost is active to decide
// if the draw is free. Hiding or showing that label elsewhere would change the price sent.
void LotteryWindow::ShowPrice(bool isFree) {
  for (Node* part : {LabOneCost->node, LabLangue->node, BtnGerm.get()}) part->SetActive(!isFree);
  LabOneCost->SetText(std::to_string(iOneCost));
  LabFreeCost->node->SetActive(isFree);
  LabFreeCost->SetText(Helper::GetLanguage(kFree));
}

void LotteryWindow::ShowFreeCount() {
  FreeCount->SetActive(true);
  TimeCount->SetActive(false);
  // With no free draws left the 0 is coloured; with two left the label reads 2/3.
  labFreeCount->SetText(iFreeCount < 1 ? "[EC3232FF]0[-]/3" : Format("{0}/3", iFreeCount));
  ShowPrice(iFreeCount > 0);
}

void LotteryWindow::UpdateUILable() {
  SCRIPTED(LotteryWindow, UpdateUILable);
  // The countdown is shown only if free draws remain and there is still time to wait. With 2 left
  // and 90 seconds to go it runs; with 0 left, or no wait, the count is shown instead.
  if (iFreeCount < 1 || iNextFreeCDTime < 1) {
    ShowFreeCount();
  } else {
    FreeCount->SetActive(false);
    ShowPrice(false);
    // Keeps a single timer going. Further info during a countdown only changes the seconds it
    // counts from; a second timer would make it run twice as fast.
    if (!std::exchange(IsRepeating, true)) {
      TimerManager::Instance().AddTimer(1, {this, &LotteryWindow::CountTimeDown});
      Routines::Start(this, ShowTimeGo());
    }
  }
  iFiveCost = Helper::GetGlobalConfig("LOTTERY_COST5");
  LabFiveCost->SetText(std::to_string(iFiveCost));
  OnRefreshJiFen({});
}

Routine LotteryWindow::ShowTimeGo() {
  co_await Seconds(2);
  // The countdown may have ended during the two seconds, and its label must then stay hidden.
  if (TimeCount && IsRepeating) TimeCount->SetActive(true);
}

void LotteryWindow::CountTimeDown(Args pars) {
  SCRIPTED(LotteryWindow, CountTimeDown, pars);
  // Cleared first, so that each early return below leaves the countdown stopped and UpdateUILable
  // can start a new one. It is set again only together with the next timer.
  IsRepeating = false;
  if (!LotteryRoot || !LotteryRoot->IsActive()) return;
  // The seconds are lowered before the test: 90 goes on to show 89, while 1 becomes 0 and switches
  // to the free count and the free price.
  if (--iNextFreeCDTime < 1 || iFreeCount < 1) return ShowFreeCount();
  FreeCount->SetActive(false);
  TimeCount->SetActive(true);
  ShowPrice(false);
  labCDTime->SetText(Helper::TimeCountMMSS(iNextFreeCDTime));
  IsRepeating = true;
  TimerManager::Instance().AddTimer(1, {this, &LotteryWindow::CountTimeDown});
}

void LotteryWindow::UpdateRight() {
  SCRIPTED(LotteryWindow, UpdateRight);
  // Shares its wording with the marquee, so a win reads the same in both places.
  FillRows(GetChild(kWinners + "/item"), LotteryInfoGos, LotteryLogLst, [](Node* row, auto& win) {
    row->Need("playerNameLab")->Need<Label>()->SetText(LotteryHorseLampMsg::WinnerText(*win));
    row->Need("Label")->Need<Label>()->SetText(LotteryHorseLampMsg::PrizeText(*win));
    row->Need("vipIcon")->SetActive(win->viplevel > 0);
    if (win->viplevel > 0) row->Need("vipIcon")->Need<Sprite>()->SetSprite(Format("V{0}", win->viplevel));
  });
}

// True once the prizes and free draws have arrived.
bool LotteryWindow::KnowsPrizes() const { return !ShowIds.empty(); }

void LotteryWindow::OnClickOne() {
  SCRIPTED(LotteryWindow, OnClickOne);
  if (IsLotterying || !KnowsPrizes()) return;
  // A free draw needs no diamonds, so the balance counts only when the free label is off.
  if (Me().Diamond < iOneCost && !LabFreeCost->node->Active())
    return TopUI::Instance().ShowTip(Texts::kTooFewDiamonds);
  RedDotManager::Instance().HideRedDot(REDPOINT::REDPOINT_LOTTERY);
  ClearEffectStatus();
  // Sets IsFive and passes it on at once; LuckyGo later chooses the animation by it.
  RequestLottery(IsFive = false);
  SoundController::Instance->PlaySoundEffect(kDrawSound);
}

void LotteryWindow::OnClickFive() {
  SCRIPTED(LotteryWindow, OnClickFive);
  if (IsLotterying || !KnowsPrizes()) return;
  // Five draws are never free, so the balance is checked in every case.
  if (Me().Diamond < iFiveCost) return TopUI::Instance().ShowTip(Texts::kTooFewDiamonds);
  ClearEffectStatus();
  RequestLottery(IsFive = true);
  SoundController::Instance->PlaySoundEffect(kWinSound);
}

void LotteryWindow::RequestLottery(bool isFive) {
  SCRIPTED(LotteryWindow, RequestLottery, isFive);
  RewardIds.clear();
  // Notes which of the offered pets the player owns now, before the draw can add one.
  // ShowMissedPrizes needs this to tell a second pet from a first.
  petsBefore.clear();
  for (int code : ShowIds)
    if (ItemDataManager::Instance().GetItem(code)->Type == static_cast<int>(BIGTYPE::BIGTYPE_AVPET) &&
        PetManager::Instance().petExist(code))
      petsBefore.push_back(code);
  // Stays false if the request is not taken up, so the buttons remain usable and the player can
  // try again.
  IsLotterying = payment.Ask<CS_PacketLotteryReq>([&](auto& request) {
    request.batch = isFive;
    // The price sent follows what the board shows: iFiveCost for five, 0 while the free label is
    // on, iOneCost otherwise.
    request.price = isFive ? iFiveCost : LabFreeCost->node->Active() ? 0 : iOneCost;
  });
  if (IsLotterying) EnableDrawButtons(false);
}

void LotteryWindow::EnableDrawButtons(bool on) {
  // Changes only the look, so the click handlers must check IsLotterying and KnowsPrizes
  // themselves.
  for (auto& button : {BtnOne, BtnFive}) button->SetDisabledLook(!on);
}

// Ends a draw: allows new draws and closing again, and puts the hidden light back on the first
// stop with all cells dark. Both HandleAnswer and the lottery effect message lead here.
void LotteryWindow::OnRePosEffect(Args pars) {
  SCRIPTED(LotteryWindow, OnRePosEffect, pars);
  IsLotterying = false;
  EnableDrawButtons(true);
  MoveLightTo(*LotteryPath->Routine.at(0), 0);
  LotteryEffectGo->SetActive(false);
  ClearEffectStatus();
}

void LotteryWindow::OnCloseWindow() {
  SCRIPTED(LotteryWindow, OnCloseWindow);
  // Ignored during a draw, so the player can't leave by this button before the result is shown.
  if (!IsLotterying) UIManager::ReturnOpenWindow();
}

void LotteryWindow::OnClickLotteryShop() {
  SCRIPTED(LotteryWindow, OnClickLotteryShop);
  // The avatar's window was opened by OnOpen and has to go before the shop appears.
  UIManager::CloseWindow("RoleBoardWindow");
  UIManager::OpenWindow("LotteryShopWindow");
}

void LotteryWindow::OnClickShowTips(Node* go) {
  SCRIPTED(LotteryWindow, OnClickShowTips, go);
  if (const auto code = ToNumber<int>(go->name))  // none before the board is filled
    Helper::OpenRoleDressing(ItemCell::ThingOf(*code), [code] { ItemCell::ShowTip(*code); });
}

void LotteryWindow::OnRefreshJiFen(Args pars) {
  SCRIPTED(LotteryWindow, OnRefreshJiFen, pars);
  LabMyJiFen->SetText(std::to_string(Me().LotteryJiFen));
}

void LotteryWindow::OnRetResolve(Args pars) {
  SCRIPTED(LotteryWindow, OnRetResolve, pars);
  // Passes on the prizes of the last draw; RequestLottery clears RewardIds when the next one
  // starts.
  PetManager::Instance().openPetResolve(RewardIds, RewardNums);
}

void LotteryWindow::OnLotteryInfoRefresh(Args pars) {
  SCRIPTED(LotteryWindow, OnLotteryInfoRefresh, pars);
  RequestLotteryInfo();
}

void LotteryWindow::OnTryOnSuit(Args pars) {
  SCRIPTED(LotteryWindow, OnTryOnSuit, pars);
  TryOnSuit();
}
