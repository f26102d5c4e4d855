/*
 * Runs the recharge window with its two panels, products for money and pages of VIP levels. OnOpen
 * asks the server for the recharge state, and the scripted answer handler can pass the bought ids
 * to showRechargeItems, which creates or refills the cards. Products from outside platforms get
 * one shared entry per platform that opens LumoLocalRechargeWindow. The VIP side revolves around
 * currentDescLevel: paging changes it, and the collect button requests the gift of that level,
 * whatever the player's own level is.
 */
#include "client/pay/recharge_window.hpp"

#include "client/config/rows/shops.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/spans.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pieces/picture.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_effect.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/base/calendar.hpp"

using namespace Qm;

CLASS(RechargeWindow, UIWindow);
FIELDS(RechargeWindow, TABLE_DISTANCE, monthCardDay, isLumoRecharged, isLumoLocalRecharged, monthCardOverTime,
       selfVipLevel, currentDescLevel, rechargeItemList, itemList, getBtn, prevBtn, nextBtn, vipTwn);
CLASS(RechargeWaiteWindow, UIWindow);

namespace {
const std::string kProductsPanel = "Mask/Board/RechargePanel", kVipPanel = "Mask/Board/VipPanel";
const std::string kGrid = kProductsPanel + "/item_list/Grid";
}  // namespace

void RechargeWindow::OnInit() {
  SCRIPTED(RechargeWindow, OnInit);
  Listen<CS_PacketRechargeInfoRes>({this, &RechargeWindow::onRechargeInfoRes});
  Listen<CS_PacketVipOnceRewardGetRes>({this, &RechargeWindow::onVipRewardGetRes});
  Listen(MH_Pet, MA_PetResolve, {this, &RechargeWindow::OnRetResolve});
  // Sets the handler and hands the button back, so that the ones needed later can be kept in
  // members by the same call.
  auto bind = [this](const std::string& path, void (RechargeWindow::*handler)()) {
    Button* button = &*GetChildComponent<Button>(path);
    button->SetClick({this, handler});
    return button;
  };
  bind("Mask/Board/TopLeft/btn_close", &RechargeWindow::onBtnCloseClicked);
  bind(kProductsPanel + "/btn_vip", &RechargeWindow::onBtnVipClicked);
  bind(kVipPanel + "/btn_recharge", &RechargeWindow::onBtnRechargeClicked);
  getBtn = bind(kVipPanel + "/btn_get", &RechargeWindow::onBtnGetClicked);
  prevBtn = bind(kVipPanel + "/btn_prev", &RechargeWindow::onBtnPrevClicked);
  nextBtn = bind(kVipPanel + "/btn_next", &RechargeWindow::onBtnNextClicked);
  vipTwn = &*GetChildComponent<TweenPosition>(kVipPanel + "/vip_list/Twn");
  // TurnPage disables the paging buttons and counts on this callback to enable them again.
  vipTwn->SetFinished({this, &RechargeWindow::onVipTwnFinished});
}

void RechargeWindow::OnOpen(Args pars) {
  SCRIPTED(RechargeWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches});
  AskWhileOpen::Now(Root, {this, &RechargeWindow::sendRechargeInfoReq});
  selfVipLevel = RoleManager::Instance().SelfData()->VIPLevel;
  // Pages start at level 1, so a player with VIP level 0 is shown page 1; a player with level 5
  // starts on page 5.
  currentDescLevel = std::max(selfVipLevel, 1);
  // Needs both levels from the lines above, as it compares them.
  SetGetButtonSound();
  if (pars.size() > 0)
    setPanel(pars.Get<int>(0));
  else
    LogInfo("RechargeWindow error params");
  setVipTables();
  // OnClose sends the same message with false, so the two calls have to stay paired.
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {true});
}

void RechargeWindow::OnClose() {
  SCRIPTED(RechargeWindow, OnClose);
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
}

void RechargeWindow::setPanel(int idx) {
  SCRIPTED(RechargeWindow, setPanel, idx);
  // Any index other than kProducts shows the VIP panel, so exactly one of the two is active.
  GetChild(kProductsPanel)->SetActive(idx == kProducts);
  GetChild(kVipPanel)->SetActive(idx != kProducts);
  param = {idx};  // returning reopens this panel
}

void RechargeWindow::sendRechargeInfoReq() {
  SCRIPTED(RechargeWindow, sendRechargeInfoReq);
  Client::Send<CS_PacketRechargeInfoReq>();
}

bool RechargeWindow::MonthDay(int seconds) {
  SCRIPTED(RechargeWindow, MonthDay, seconds);
  const Date now = Date::Local(Time::Utc());
  using namespace Spans;
  // Adds the seconds already gone in the local day. At 22:00:00 that is 79200, so 7200 gives
  // exactly one day and returns false, while 7201 returns true.
  return seconds + now.hour * kHour + now.minute * kMinute + now.second > kDay;
}

// The products

void RechargeWindow::showRechargeItems(std::vector<std::string> rechargedIds) {
  SCRIPTED(RechargeWindow, showRechargeItems, rechargedIds);
  const bool isRegional = sdkhelper::Instance().sdk() == "taiguo";
  std::size_t shown = 0;  // cards in use; other platforms have their own
  for (auto& product : RechargeWindowItemInfo::Products()) {
    if (product->plantform >= kFirstOutside) {
      AddPlatform(product->plantform);
      continue;
    }
    if (shown == rechargeItemList.size()) {
      Node* card = PrefabManager::Instantiate(GetChild(kGrid + "/VipItem"));
      card->name = "item_" + std::to_string(shown);
      rechargeItemList.push_back(std::make_shared<RechargeWindowItemInfo>(card));
      rechargeItemList.back()->btn->SetClick({this, &RechargeWindow::onRechargeItemClicked});
    }
    // The regional edition has one flag for all products, while elsewhere each pid is looked up
    // among the ids passed in.
    const bool isRecharged =
        isRegional ? isLumoRecharged : std::ranges::count(rechargedIds, product->pid) > 0;
    // The step above ensures that this position exists. shown advances here and not in the loop
    // header, because outside products take no card.
    rechargeItemList.at(shown++)->SetData(product, isRecharged, monthCardOverTime);
  }
  // Comes after the loop, once all new cards are children of the grid.
  GetChildComponent<Grid>(kGrid)->Reposition();
}

void RechargeWindow::AddPlatform(int plantform) {
  constexpr int kLeastLevel = 12;
  // The map check keeps one entry per platform, although several products can share a platform and
  // the list is shown again on later answers. The level is tested on each call, so an entry can
  // still appear after the player has reached level 12.
  if (RoleManager::Instance().SelfData()->Level < kLeastLevel || lumoRechargeItemDict.contains(plantform))
    return;
  Node* card = PrefabManager::Instantiate(GetChild(kGrid + "/LumoVipItem"));
  card->SetActive(true);
  card->NeedInChildren<Image>()->SetTexture(
      LoadPicture(Format("LumoRecharge/vip_lumocharge_icon{0}", plantform)));
  lumoRechargeItemDict[plantform] = card->Get<Button>();
  card->Need<Button>()->SetClick({this, &RechargeWindow::onLumoRechargeItemClicked});
}

void RechargeWindow::onRechargeItemClicked() {
  SCRIPTED(RechargeWindow, onRechargeItemClicked);
  RechargeWindowItemInfo::BuyTappedCard(rechargeItemList);
}

void RechargeWindow::onLumoRechargeItemClicked() {
  SCRIPTED(RechargeWindow, onLumoRechargeItemClicked);
  for (auto& [plantform, button] : lumoRechargeItemDict)
    if (button.get() == Button::Current())
      UIManager::OpenWindow("LumoLocalRechargeWindow", {plantform, isLumoLocalRecharged});
}

void RechargeWindow::onBtnCloseClicked() {
  SCRIPTED(RechargeWindow, onBtnCloseClicked);
  UIManager::ReturnOpenWindow();
}

void RechargeWindow::onBtnRechargeClicked() {
  SCRIPTED(RechargeWindow, onBtnRechargeClicked);
  setPanel(kProducts);
}

// The VIP levels

void RechargeWindow::onBtnVipClicked() {
  SCRIPTED(RechargeWindow, onBtnVipClicked);
  setPanel(kVip);
  // Lays out the grid the first time the panel is opened this way, after setPanel has made it
  // active; exchange clears the flag in the same step.
  if (std::exchange(needReposition, false))
    GetChildComponent<Grid>(kVipPanel + "/item_list/Grid")->Reposition();
  // Draws attention to the button when there is something to collect, so a hidden button or one
  // with the disabled look gets no effect.
  if (getBtn->IsActive() && !getBtn->DisabledLook()) getBtn->node->Need<EffectTarget>()->ShowEffect(0);
}

void RechargeWindow::onBtnGetClicked() {
  SCRIPTED(RechargeWindow, onBtnGetClicked);
  AskedOnce::Ask<CS_PacketVipOnceRewardGetReq>([&](auto& request) { request.viplevel = currentDescLevel; });
}

void RechargeWindow::onBtnPrevClicked() {
  SCRIPTED(RechargeWindow, onBtnPrevClicked);
  // Page 1 is the first one. TurnPage does not check the range itself, so its callers must.
  if (currentDescLevel > 1) TurnPage(-1);
}

// Slides the pages by the given number of levels. Both paging buttons stay off until
// onVipTwnFinished, so a second tap cannot start another slide midway.
void RechargeWindow::TurnPage(int levels) {
  SCRIPTED(RechargeWindow, TurnPage, levels);
  prevBtn->SetIsEnabled(false);
  nextBtn->SetIsEnabled(false);
  currentDescLevel += levels;
  // Has to follow the change of currentDescLevel, as the sound depends on the page.
  SetGetButtonSound();
  vipTwn->from = vipTwn->node->LocalPosition();
  // The target is computed from the level and not from the current position, so errors cannot add
  // up: level 1 lies at 0 and level 3 at (1 - 3) * 684 = -1368.
  vipTwn->to = Vector3(static_cast<float>(1 - currentDescLevel) * TABLE_DISTANCE, vipTwn->from.y, 0);
  vipTwn->Restart();
  showVipDesc(currentDescLevel);
}

void RechargeWindow::onVipTwnFinished() {
  SCRIPTED(RechargeWindow, onVipTwnFinished);
  prevBtn->SetIsEnabled(true);
  nextBtn->SetIsEnabled(true);
}

void RechargeWindow::SetGetButtonSound() {
  constexpr int kRefused = 2022, kCollected = 2012;
  // A player whose level equals the page's already hears the collecting sound; the refusal is for
  // pages above the own level.
  getBtn->node->Need<::SoundEffect>()->soundID = selfVipLevel < currentDescLevel ? kRefused : kCollected;
}

void RechargeWindow::onRewardItemClicked() {
  SCRIPTED(RechargeWindow, onRewardItemClicked);
  // Works on a copy, so the rows outlive the tap even if itemList is refilled meanwhile.
  for (auto entry : std::vector(itemList))
    if (entry->btn.get() == Button::Current()) return entry->TryOnOrShowTip();
}

void RechargeWindow::OnRetResolve(Args pars) {
  SCRIPTED(RechargeWindow, OnRetResolve, pars);
  // The event must carry the list of BagData as its first parameter.
  PetManager::Instance().openPetResolve(pars.Get<std::vector<BagData>>(0));
}

// Receives the answer to sendRechargeInfoReq. showRechargeItems reads isLumoRecharged and
// monthCardOverTime, so these have to be up to date before it is called.
void RechargeWindow::onRechargeInfoRes(const Bytes& ms) { SCRIPTED(RechargeWindow, onRechargeInfoRes, ms); }
void RechargeWindow::onVipRewardGetRes(const Bytes& ms) { SCRIPTED(RechargeWindow, onVipRewardGetRes, ms); }
void RechargeWindow::setVipTables() { SCRIPTED(RechargeWindow, setVipTables); }
// TurnPage calls this when currentDescLevel already holds the new level and the slide has started.
void RechargeWindow::showVipDesc(int vipLevel) { SCRIPTED(RechargeWindow, showVipDesc, vipLevel); }
void RechargeWindow::showRewardItems(int giftId) { SCRIPTED(RechargeWindow, showRewardItems, giftId); }
void RechargeWindow::onBtnNextClicked() { SCRIPTED(RechargeWindow, onBtnNextClicked); }
