/*
 * Opens and closes the claw machine's window and keeps its state in step with the server. An info
 * answer replaces the toys, the token count and the countdown, while answers about a grab or a
 * purchase change only the tokens. The round and the steering share this state: isResetStart and
 * isAnimPlaying tell whether a token is inserted and a grab runs, and a refresh waits for both to
 * clear. Lua must have set up the nodes in InitElement before they are used, so answers that need
 * the machine are dropped while WawaJi is null.
 */
#include "client/claw/wawaji_window.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/core/spans.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/social/page/personal_detail.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/templates/template.hpp"

using namespace Qm;

CLASS(WaWaJiWindow, UIWindow);
ALSO_KNOWN_AS(ZhuaZiDir, "WaWaJiWindow.ZhuaZiDir");
FIELDS(WaWaJiWindow, eulerAnglesMax, eulerAnglesMin, lastRightCameraPos, latLeftCameraPos, CameraStartPos,
       CameraStartRotation, CameraStartClipOfFar, CameraStartFOV, CameraOriPos, CameraOriRotation,
       CameraOriClipOfFar, CameraOriFOV, zhuaziOriPos, ZhuaZiTargetPos, ZhuaZiSpeed, MoveSpeed, maxX, minX,
       maxZ, minZ, CameraGo, WawaJi, ZhuaZi, WaWaJiRotationPos, ZhuaZiAnim, zhuaZiBoxCollider, checkIfGetWawa,
       mGotWaWaControl, timeCoundDown, mRiches, sprStart, sprGrap, btnStartEffect, btnGrapEffect, coinSpr,
       WaWaGosPool, WaWaIdLst, Token, BuyCount, isGetInfo, isResetStart, isAnimPlaying, m_dir);

namespace {

// Changes only the look of a button. It can still be pressed when dark, so the click handlers test
// the state themselves.
void ShowButton(Sprite& face, EffectTarget& glow, const char* sprite, bool glows) {
  face.SetSprite(sprite);
  glows ? glow.ShowEffect(0) : glow.HideEffect();
}

}  // namespace

void WaWaJiWindow::OnInit() {
  SCRIPTED(WaWaJiWindow, OnInit);
  Listen<CS_PacketClawToyInfoRes>({this, &WaWaJiWindow::OnGotWaWaJiInfo});
  Listen<CS_PacketClawToyGrabRes>({this, &WaWaJiWindow::OnUseTokenRes});
  Listen<CS_PacketClawToyIsGetRes>({this, &WaWaJiWindow::OnCheckGotRewardOrNot});
  Listen<CS_PacketClawToyGetItemRes>({this, &WaWaJiWindow::OnGotWaWaReward});
  Listen<CS_PacketClawToyTokenBuyRes>({this, &WaWaJiWindow::buyWaWaCoinRes});
  Listen<CS_PacketBudaowenReq>({this, &WaWaJiWindow::OnGetTumblerRes});
  Listen<CS_PacketBinFileUpdateRes>([this](const Bytes&) {  // a release may remove toys
    if (WawaJi) Refresh();
  });
  Listen(MH_WaWaJiZhuaZi, MA_WaWaJiZhuaZi, {this, &WaWaJiWindow::OnMoveZhuaZi});
}

void WaWaJiWindow::OnOpen(Args pars) {
  SCRIPTED(WaWaJiWindow, OnOpen, pars);
  TopUI::Instance().HideAll();
  TopUI::Instance().Show({TopName::Riches});
  UIWindow::OnOpen(pars);
  mRiches = Riches::Instance();
  // Lua sets the sprites, glows and nodes here, so the calls that draw the buttons have to come
  // after it. ShowTokens also needs mRiches from the line above.
  InitElement();
  ShowStartButton(false);
  ShowGrabButton(false);
  ShowTokens();
  AskWhileOpen::Again(Root, {this, &WaWaJiWindow::AskAgain});
  AskWhileOpen::EachDay(Root, {this, &WaWaJiWindow::Refresh});
  if (const auto scene = SceneManager::Instance().CurrentController()) scene->SilentNoTime();
  StartUpdate();
}

void WaWaJiWindow::OnClose() {
  SCRIPTED(WaWaJiWindow, OnClose);
  constexpr float kAtOnce = 100;
  // Routines go first, because they move the claw and the toys that are destroyed below.
  Routines::Stop(this);
  // Has to come before the flags are cleared. A token that was inserted without a grab needs no
  // settling, since only the grab pays it.
  if (isAnimPlaying) SettleInterruptedGrab(true);
  isGetInfo = isResetStart = isAnimPlaying = false;
  awaited = Awaited::Nothing;
  m_dir = ZhuaZiDir::NoMove;
  if (WawaJi) DestroyNow(WawaJi.get());
  // The camera outlives the window, so it gets back the position, angles, far clip and field of
  // view it had before.
  if (CameraGo) {
    CameraGo->node->SetLocalPosition(CameraOriPos);
    CameraGo->node->SetLocalAngles(CameraOriRotation);
    CameraGo->farClip = CameraOriClipOfFar;
    CameraGo->fieldOfView = CameraOriFOV;
  }
  if (const auto scene = SceneManager::Instance().CurrentController()) scene->Silent(false, kAtOnce);
  if (mRiches) mRiches->HideWaWaIcon();
  UIWindow::OnClose();
}

void WaWaJiWindow::InitElement() { SCRIPTED(WaWaJiWindow, InitElement); }

// Routines are registered under this window, so that OnClose can stop them all with one call. A
// name lets a single one be stopped, as "wait" and "toys" are.
void WaWaJiWindow::RunWhileOpen(Routine routine, std::string_view name) {
  Routines::Start(this, std::move(routine), name);
}

void WaWaJiWindow::ShowStartButton(bool ready) {
  ShowButton(*sprStart, *btnStartEffect, ready ? "pic_wawaji_kaishi" : "pic_wawaji_kaishi2", ready);
}

void WaWaJiWindow::ShowGrabButton(bool ready) {
  ShowButton(*sprGrap, *btnGrapEffect, ready ? "pic_wawaji_zhuaqu" : "pic_wawaji_zhuaqu2", ready);
}

// Shows the token in the slot as spent, though only the grab pays it.
void WaWaJiWindow::ShowTokens() {
  // With 3 tokens and one inserted, 2 are shown. During the grab CanSteer is false, but the
  // server's answer has lowered Token to 2 by then, so the display stays the same. A negative
  // count is passed on unchanged, as it means unknown.
  mRiches->ShowWaWaIcon(Token < 0 ? Token : std::max(0, Token - CanSteer()));
}

void WaWaJiWindow::RequestWaWaJiInfo() {
  SCRIPTED(WaWaJiWindow, RequestWaWaJiInfo);
  Client::Send<CS_PacketClawToyInfoReq>();
}

// Waits for the end of a running round, since new toys drop in.
void WaWaJiWindow::Refresh() {
  // If a round is running, the flag makes EndRound send the request instead.
  isStale = isAnimPlaying || isResetStart;
  if (!isStale) RequestWaWaJiInfo();
}

void WaWaJiWindow::OnGotWaWaJiInfo(const Bytes& ms) {
  SCRIPTED(WaWaJiWindow, OnGotWaWaJiInfo, ms);
  if (!WawaJi) return;
  auto machine = Message::Read<CS_PacketClawToyInfoRes>(ms);
  WaWaIdLst = machine->itemId;
  Token = machine->tokens;
  BuyCount = machine->buys;
  isGetInfo = true;
  // PlaceToys reads WaWaIdLst, so the list must be stored before this.
  InitWaWa();
  ShowTokens();
  mRiches->SetBuyWaWaCoinCount(BuyCount);
  // The countdown takes the seconds left: a refresh at 1000 with the server's clock at 940 gives
  // 60. The 64-bit subtraction stays signed, so a time already past gives a negative number and
  // not a huge one.
  timeCoundDown->StartCountDown(
      static_cast<float>(std::int64_t{machine->refreshtime} - Client::Instance().ServerTime()));
  // Stays dark while a token is in the slot, even if more are left.
  ShowStartButton(Token > 0 && !isResetStart);
}

void WaWaJiWindow::InitWaWa() {
  SCRIPTED(WaWaJiWindow, InitWaWa);
  for (auto& toy : std::exchange(WaWaGosPool, {}))
    if (toy) DestroyNow(toy.get());
  // Both lists refer to the toys just destroyed. Left in place, they would let ToyInGrip report a
  // toy that no longer exists.
  checkIfGetWawa->GrapIds.clear();
  checkIfGetWawa->rigidbodies.clear();
  // An earlier PlaceToys may still be in its opening wait. If it went on, both would read the new
  // list and each toy would appear twice.
  Routines::Stop(this, "toys");
  RunWhileOpen(PlaceToys(), "toys");
}

Routine WaWaJiWindow::PlaceToys() {
  constexpr std::size_t kDropPoints = 10;
  constexpr float kAngularDrag = 100, kMass = 50;
  co_await Seconds(0.5);
  for (int id : WaWaIdLst) {
    const std::string model = Format("wawaji/{0}", id);
    const auto isKnown = Assets::Find<Template>(model + ".prefab");  // none for toys newer than the client
    Node* toy = PrefabManager::Load(isKnown ? model : "wawaji/parcel", WawaJi.get());
    if (!toy) continue;
    // Uses the points pp1 to pp10 in turn: for the eleventh toy the pool holds 10, and 10 % 10 + 1
    // leads back to pp1. A toy that failed to load takes up no point, since the pool has not
    // grown.
    toy->SetPosition(WawaJi->Need(Format("pos/pp{0}", WaWaGosPool.size() % kDropPoints + 1))->Position());
    // The name carries the id: ToyBelowClaw parses it, and PlayAnimGrpWaWa finds the won toy by
    // it.
    toy->name = std::to_string(id);
    toy->SetLayerOfTree(WawaJi->layer);
    toy->Need<RigidBody>()->angularDrag = kAngularDrag;
    toy->Need<RigidBody>()->mass = kMass;
    WaWaGosPool.emplace_back(toy);
  }
}

void WaWaJiWindow::OnUseTokenRes(const Bytes& ms) {
  SCRIPTED(WaWaJiWindow, OnUseTokenRes, ms);
  if (!isAnimPlaying || !Helper::CheckServerErrorCode(Message::Read<CS_PacketClawToyGrabRes>(ms)->res))
    return;
  // Lowered only once the server has accepted the token, so a refusal leaves the count as it was.
  --Token;
  ShowTokens();
}

// Riches reports a refusal. Prices may have changed with the day, so refresh.
void WaWaJiWindow::buyWaWaCoinRes(const Bytes& ms) {
  SCRIPTED(WaWaJiWindow, buyWaWaCoinRes, ms);
  auto answer = Message::Read<CS_PacketClawToyTokenBuyRes>(ms);
  if (!WawaJi) return;
  if (answer->res != ret_error_code{}) return Refresh();
  Token = answer->tokens;
  ShowTokens();
  ShowStartButton(Token > 0 && !isResetStart);
}

void WaWaJiWindow::OnGetTumblerRes(const Bytes& ms) { SCRIPTED(WaWaJiWindow, OnGetTumblerRes, ms); }

// Resumes a grab after a reconnect: the server repeats the lost answer. The machine's state is requested only
// afterwards, since that ends the grab.
void WaWaJiWindow::AskAgain() {
  // Sends at most one of the two requests, since the first leaves awaited at Decision. The toy is
  // still known, because toyAtStake is cleared only when the decision arrives, and the repeated
  // request starts its timeout afresh.
  if (awaited == Awaited::Decision) RequestGrapWaWa(toyAtStake);
  if (awaited == Awaited::Prize) RequestGetItemReq(toyInChute);
}

void WaWaJiWindow::OnClickClose() {
  SCRIPTED(WaWaJiWindow, OnClickClose);
  UIManager::ReturnOpenWindow();
  if (Room::CurrentRoom()) Room::SendRoomEnterPos(SOCIAL_ROOM_POS::POS_NONE, 0, {0, 0, 0}, {0, 0, 1});
}

void WaWaJiWindow::OnClickOpenTip() {
  SCRIPTED(WaWaJiWindow, OnClickOpenTip);
  constexpr int kRules = 9349;
  UIManager::OpenWindow("ConstellationTipWindow", {Value(), Value(), Helper::GetLanguage(kRules)});
}

void WaWaJiWindow::OnClickRank() {
  SCRIPTED(WaWaJiWindow, OnClickRank);
  UIManager::OpenWindow("WaWaJiRankWindow");
}

void WaWaJiWindow::OnClickJiFen() {
  SCRIPTED(WaWaJiWindow, OnClickJiFen);
  UIManager::OpenWindow("WaWaExchangeWindow");
}

void WaWaJiWindow::OnClickGotoActivity() {
  SCRIPTED(WaWaJiWindow, OnClickGotoActivity);
  constexpr int kClawEvent = 2899;
  UIManager::OpenWindow("ActivityNewWindow", {kClawEvent});
}

void WaWaJiWindow::OnClickMyWaWa() {
  SCRIPTED(WaWaJiWindow, OnClickMyWaWa);
  constexpr int kToysTab = 9;
  // A static field, set before the window opens so that it can start on this tab.
  PersonalDetail::curSelectType = kToysTab;
  UIManager::OpenWindow("PersonalWindow", {RoleManager::Instance().SelfData()});
}

// Whole days are cut off, so 90000 seconds read as 1 hour and 0 minutes. Below an hour the started
// minute counts as a full one: 30 seconds read as 1 minute, not 0.
std::string WaWaJiWindow::GetTimeText(std::uint32_t seconds) {
  SCRIPTED(WaWaJiWindow, GetTimeText, seconds);
  constexpr int kHoursAndMinutes = 9356, kMinutes = 9357;
  const Spans::Clock clock(seconds % Spans::kDay);
  return clock.hours ? Format(Helper::GetLanguage(kHoursAndMinutes), clock.hours, clock.minutes)
                     : Format(Helper::GetLanguage(kMinutes), clock.minutes + 1);
}
