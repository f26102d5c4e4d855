// A round at the claw machine: the coin, the grab, and the way back to the chute.
#include "client/claw/wawaji_window.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/net/add_temp_msg_handle.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/world/sound/sound_controller.hpp"

using namespace Qm;

namespace {

constexpr int kLost = 9352, kNoToken = 9353, kStartFirst = 9354;
constexpr std::uint32_t kCoinSound = 2066, kMotorSound = 2068, kFingersSound = 2069, kPrizeSound = 2070,
                        kPackageSound = 2071;
// Local heights of the claw: PlayAnim1 lowers it to the first, GetUpZhuaZi lifts it to the second.
constexpr float kLowest = 0.3f, kHighest = 0.48f;
constexpr float kReach = 0.11f;  // a toy this near to the claw's axis is below it
constexpr float kLiftSeconds = 2, kLegSeconds = 1.5f;
// The three routines of a grab start together, so these times share one zero and must stay in this
// order. The descent takes 2 seconds, and the fingers close 0.2 seconds after it. The lift runs
// from 3.2 to 5.2, so the check at 4.7 looks at a claw that has been rising for 1.5 seconds.
constexpr double kClosesAt = 2.2, kRisesAt = 3.2, kCheckedAt = 4.7;  // seconds after the press
constexpr double kPatience = 8;                                      // timeout of an answer

void PlayEffect(std::uint32_t id) {
  if (SoundController::Instance) SoundController::Instance->PlaySoundEffect(id);
}

void ShowPrize(int toy) {
  const auto type = static_cast<BIGTYPE>(ItemDataManager::Instance().GetItem(toy)->Type);
  PlayEffect(type == BIGTYPE::BIGTYPE_RANDOM ? kPackageSound : kPrizeSound);
  UIManager::OpenWindow("CommonRewardWindow", {std::vector{toy}, std::vector{1}});
}

// Claims a prize after the window has closed.
void ClaimPrizeAfterClosing() {
  // The handler is a temporary one that captures nothing of the window, so it can run when the
  // window is gone. The request names no toy.
  AddTempMsgHandle::AddMsg(Message::New<CS_PacketClawToyGetItemReq>(), [](Value answer) {
    if (answer.IsNone()) return;
    // An item id of 0 means that nothing was won, and then no reward window opens.
    if (const int toy = Message::Read<CS_PacketClawToyGetItemRes>(answer.To<Bytes>())->itemId) ShowPrize(toy);
  });
}

// Keeps x and z, so a tween to this point is purely vertical. With the same height for two nodes,
// the distance between their points is the horizontal one; this needs both to have the same
// parent, as the positions are local.
Vector3 PointAtHeight(const Node& claw, float y) {
  return {claw.LocalPosition().x, y, claw.LocalPosition().z};
}

}  // namespace

// Inserts a token, which unlocks steering through CanSteer. The count in Token stays as it is,
// since the server takes the token at the grab.
void WaWaJiWindow::OnClickStart() {
  SCRIPTED(WaWaJiWindow, OnClickStart);
  if (!isGetInfo || isResetStart || isAnimPlaying) return;
  if (Token < 1) return TopUI::Instance().ShowTip(kNoToken);
  // Set before the coin's animation starts, so that a second press during it is turned away above.
  isResetStart = true;
  ShowStartButton(false);
  RunWhileOpen(DropCoin());
}

Routine WaWaJiWindow::DropCoin() {
  PlayEffect(kCoinSound);
  // Loops over a copy: the routine is suspended between the coins, and a change to coinSpr in that
  // time would invalidate the iterators.
  for (auto coin : std::vector(coinSpr)) {
    coin->SetActive(true);
    co_await Seconds(0.2);
    coin->SetActive(false);
  }
  co_await Seconds(0.6);
  // The grab handler asks only for isResetStart, so the player can grab while the coin is still
  // dropping. Lighting the button then would offer a grab that is already running.
  if (!CanSteer()) co_return;  // already grabbed
  ShowGrabButton(true);
  ShowTokens();
}

void WaWaJiWindow::OnClickGrap() {
  SCRIPTED(WaWaJiWindow, OnClickGrap);
  if (!isResetStart) return TopUI::Instance().ShowTip(kStartFirst);
  if (isAnimPlaying) return;
  if (Token < 1) return TopUI::Instance().ShowTip(kNoToken);
  ShowGrabButton(false);
  // Must be set before the token request, which sends it as the aim. Until the claw has really
  // gripped something, it is also the toy that an interrupted grab is settled with.
  toyAtStake = ToyBelowClaw();
  RequestWaWaTokenUse();
  isAnimPlaying = true;
  m_dir = ZhuaZiDir::NoMove;  // a held stick would pull the claw from the chute
  mGotWaWaControl->GotId = 0;
  timeCoundDown->SetPlayingStatus(true);
  // The three routines run side by side, each waiting for its own moment after the press: lower
  // and close, lift, and check the grip.
  RunWhileOpen(PlayAnim1());
  RunWhileOpen(GetUpZhuaZi());
  RunWhileOpen(CheckIfGotWawa());
}

int WaWaJiWindow::ToyInGrip() const {
  return checkIfGetWawa->GrapIds.empty() ? 0 : checkIfGetWawa->GrapIds.front();
}

// Returns the id of the toy nearest to the claw's axis, or 0 if none is within reach. With toys at
// 0.15, 0.08 and 0.05, the first is out of reach, the second is taken and the third replaces it.
// The id is read from the node's name, which PlaceToys sets.
int WaWaJiWindow::ToyBelowClaw() const {
  int nearest = 0;
  float least = kReach;
  for (auto& toy : WaWaGosPool) {
    if (!toy) continue;
    const float gap = glm::distance(PointAtHeight(*toy, 0), PointAtHeight(*ZhuaZi, 0));
    if (gap < least) least = gap, nearest = std::atoi(toy->name.c_str());
  }
  return nearest;
}

// Settles an interrupted grab with the toy it aimed at, at the usual chance. The server decides once per
// token, and hands out the prize when the machine is requested.
void WaWaJiWindow::SettleInterruptedGrab(bool hasLeft) {
  // std::exchange clears the stake, so the same grab cannot be settled twice. With 0 there is
  // nothing to decide and no request is sent.
  if (const int toy = std::exchange(toyAtStake, 0))
    Client::Send<CS_PacketClawToyIsGetReq>([&](auto& request) { request.itemId = toy; });
  // Follows the decision request, because the prize depends on the decision.
  if (hasLeft) ClaimPrizeAfterClosing();
  isStale = false;
  RequestWaWaJiInfo();
}

void WaWaJiWindow::RequestWaWaTokenUse() {
  SCRIPTED(WaWaJiWindow, RequestWaWaTokenUse);
  Client::Send<CS_PacketClawToyGrabReq>([&](auto& request) { request.aim = toyAtStake; });
}

void WaWaJiWindow::PlayZhuaZiAnim(std::string animName) {
  SCRIPTED(WaWaJiWindow, PlayZhuaZiAnim, animName);
  ZhuaZiAnim->Play(animName);
}

Routine WaWaJiWindow::PlayAnim1() {
  Tween::Move(ZhuaZi.get(), PointAtHeight(*ZhuaZi, kLowest), kLiftSeconds);
  PlayEffect(kMotorSound);
  co_await Seconds(kClosesAt);
  PlayZhuaZiAnim("wawaji01");
  PlayEffect(kFingersSound);
}

Routine WaWaJiWindow::GetUpZhuaZi() {
  ZhuaZiTargetPos = PointAtHeight(*ZhuaZi, kHighest);
  co_await Seconds(kRisesAt);
  // From here on the real grip replaces the aim. If the claw came up empty the stake is 0, and
  // closing the window now asks for no decision.
  toyAtStake = ToyInGrip();
  Tween::Move(ZhuaZi.get(), ZhuaZiTargetPos, kLiftSeconds);
}

Routine WaWaJiWindow::CheckIfGotWawa() {
  co_await Seconds(kCheckedAt);
  // Read once more, because a toy can slip out of the claw between 3.2 and 4.7 seconds.
  toyAtStake = ToyInGrip();
  if (toyAtStake)
    RequestGrapWaWa(toyAtStake);
  else
    RunWhileOpen(PlayAnim2NotGotWaWa());
}

// Ends the round if no answer arrives.
Routine WaWaJiWindow::Await(Awaited answer) {
  co_await Seconds(kPatience);
  // A late answer is now ignored, since both answer handlers test this first.
  awaited = Awaited::Nothing;
  // The outcome at the server is unknown, so EndRound has to settle the grab and load the machine
  // anew.
  isStale = true;
  // Without a decision the claw still hangs over the toys and must travel back, which ends the
  // round too. When the prize is missing, the claw is already at the chute.
  if (answer == Awaited::Decision)
    co_await PlayAnim2NotGotWaWa();
  else
    EndRound();
}

void WaWaJiWindow::StartAnswerTimeout(Awaited answer) {
  awaited = answer;
  // A repeated request gets the full 8 seconds again. If the earlier timeout kept running, it
  // could end the round while the new answer is on its way.
  Routines::Stop(this, "wait");
  RunWhileOpen(Await(answer), "wait");
}

void WaWaJiWindow::RequestGrapWaWa(int itemId) {
  SCRIPTED(WaWaJiWindow, RequestGrapWaWa, itemId);
  StartAnswerTimeout(Awaited::Decision);
  Client::Send<CS_PacketClawToyIsGetReq>([&](auto& request) { request.itemId = itemId; });
}

void WaWaJiWindow::OnCheckGotRewardOrNot(const Bytes& ms) {
  SCRIPTED(WaWaJiWindow, OnCheckGotRewardOrNot, ms);
  // SettleInterruptedGrab sends the same request without awaiting anything, so its answer stops
  // here and starts no animation.
  if (awaited != Awaited::Decision) return;
  awaited = Awaited::Nothing;
  Routines::Stop(this, "wait");
  const int toy = std::exchange(toyAtStake, 0);
  RunWhileOpen(Message::Read<CS_PacketClawToyIsGetRes>(ms)->bGet ? PlayAnimGrpWaWa(toy)
                                                                 : PlayAnim2NotGotWaWa());
}

// Moves sideways first, then forwards to the chute.
Routine WaWaJiWindow::ReturnClaw() {
  co_await Seconds(1);
  const Vector3 from = ZhuaZi->LocalPosition();
  Tween::Move(ZhuaZi.get(), {zhuaziOriPos.x, from.y, from.z}, kLegSeconds);
  co_await Seconds(kLegSeconds);
  Tween::Move(ZhuaZi.get(), zhuaziOriPos, kLegSeconds);
  // Waits 0.2 seconds longer than the move takes, so that the claw is at rest before the fingers
  // open.
  co_await Seconds(kLegSeconds + 0.2);
  PlayZhuaZiAnim("wawaji02");
  PlayEffect(kFingersSound);
}

// Attaches the won toy to the claw until its fingers open, so that it cannot drop out.
Routine WaWaJiWindow::PlayAnimGrpWaWa(int toy) {
  Ref<RigidBody> body;
  // Toys are matched by the id in their name. If two have the same id, the first one found is
  // attached; if none matches, the claw travels empty and the prize is still claimed.
  for (auto& each : checkIfGetWawa->rigidbodies)
    if (!body && each && each->node->name == std::to_string(toy)) body = each;
  // A kinematic body is not moved by physics, so the toy follows the claw as its child. Letting go
  // reverses both steps: the toy returns to the machine and falls.
  auto hang = [&](bool hangs) {
    if (!body) return;
    body->node->SetParent(hangs ? ZhuaZi.get() : WawaJi.get());
    body->kinematic = hangs;
  };
  hang(true);
  co_await ReturnClaw();
  hang(false);
  co_await Seconds(2);
  mGotWaWaControl->GotId = 0;
  RequestGetItemReq(toy);
}

// Switches off the fingers' colliders and turns gravity on for the toys, so that whatever the claw
// holds drops at once. The colliders come back only after the claw's return, ready for the next
// round.
Routine WaWaJiWindow::PlayAnim2NotGotWaWa() {
  PlayZhuaZiAnim("wawaji03");
  for (auto& finger : zhuaZiBoxCollider) finger->SetEnabled(false);
  for (auto& body : checkIfGetWawa->rigidbodies)
    if (body) body->useGravity = true;
  co_await ReturnClaw();
  co_await Seconds(1);
  LoseRound();
  mGotWaWaControl->GotId = 0;
  for (auto& finger : zhuaZiBoxCollider) finger->SetEnabled(true);
}

void WaWaJiWindow::RequestGetItemReq(int itemId) {
  SCRIPTED(WaWaJiWindow, RequestGetItemReq, itemId);
  // Remembered so that AskAgain can repeat the claim after a reconnect.
  toyInChute = itemId;
  StartAnswerTimeout(Awaited::Prize);
  Client::Send<CS_PacketClawToyGetItemReq>([&](auto& request) { request.itemId = itemId; });
}

void WaWaJiWindow::OnGotWaWaReward(const Bytes& ms) {
  SCRIPTED(WaWaJiWindow, OnGotWaWaReward, ms);
  if (awaited != Awaited::Prize) return;
  awaited = Awaited::Nothing;
  Routines::Stop(this, "wait");
  const int prize = Message::Read<CS_PacketClawToyGetItemRes>(ms)->itemId;
  if (!prize) return LoseRound();
  // The round is over before the reward window opens, so the machine beneath is ready for the next
  // token.
  EndRound();
  ShowPrize(prize);
}

void WaWaJiWindow::LoseRound() {
  TopUI::Instance().ShowTip(kLost);
  EndRound();
}

void WaWaJiWindow::EndRound() {
  isAnimPlaying = isResetStart = false;
  // Catches up on a refresh that was put off during the round, or settles a grab whose answer
  // never came.
  if (isStale) SettleInterruptedGrab(false);
  timeCoundDown->SetPlayingStatus(false);
  ShowStartButton(true);
}

void WaWaJiWindow::ResetGotStatus() {
  SCRIPTED(WaWaJiWindow, ResetGotStatus);
  if (WawaJi) RunWhileOpen(EndRoundAfterDelay());
}

Routine WaWaJiWindow::EndRoundAfterDelay() {
  co_await Seconds(4);
  EndRound();
  checkIfGetWawa->GrapIds.clear();
  mGotWaWaControl->GotId = 0;
}
