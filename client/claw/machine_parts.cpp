#include "client/claw/machine_parts.hpp"

#include "client/protocol/messages/claw_machine.hpp"

CLASS(CatchWaWa, LuaBehaviour);
FIELDS(CatchWaWa, GrapIds, rigidbodies);
CLASS(GotWaWa, LuaBehaviour);
FIELDS(GotWaWa, GotId);
CLASS(WaWaJiCountDown, LuaBehaviour);
FIELDS(WaWaJiCountDown, Ins, labLeftTime, TotalTime, CurrentTime, isGraping);
CLASS(WawaJiStick, LuaBehaviour);
FIELDS(WawaJiStick, distance, touchedSpot, Stick, mCenter);

namespace {

// 0 for what is no toy.
int ToyOf(const Component* collider) {
  return collider && collider->node->tag == "wawa" ? std::atoi(collider->node->name.c_str()) : 0;
}

Routine Swallow(Ref<Node> toy) {
  co_await Seconds(1);
  if (toy) Destroy(toy);
}

}  // namespace

void CatchWaWa::OnTriggerEnter(Component* collider) {
  const int toy = ToyOf(collider);
  if (!toy) return;
  GrapIds.push_back(toy);
  rigidbodies.emplace_back(collider->node->Get<RigidBody>());
}

void CatchWaWa::OnTriggerExit(Component* collider) {
  const int toy = ToyOf(collider);
  if (!toy) return;
  if (auto listed = std::ranges::find(GrapIds, toy); listed != GrapIds.end()) GrapIds.erase(listed);
  std::erase_if(rigidbodies, [&](auto& body) { return !body || body->node == collider->node; });
}

void GotWaWa::OnTriggerEnter(Component* collider) {
  const int toy = ToyOf(collider);
  if (!toy) return;
  GotId = toy;
  LogInfo("掉进奖池成功");
  Run(Swallow(collider->node));
}

void WaWaJiCountDown::Wake() {
  LuaBehaviour::Wake();
  Ins = this;
  labLeftTime = node->Get<Label>();
}

void WaWaJiCountDown::StartCountDown(float totalTime) {
  SCRIPTED(WaWaJiCountDown, StartCountDown, totalTime);
  constexpr float kFirstTick = 0.3f, kBetweenOverdueRequests = 10;
  const bool isOverdue = totalTime <= 0;
  TotalTime = isOverdue && wasOverdue ? kBetweenOverdueRequests : totalTime;
  wasOverdue = isOverdue;
  CurrentTime = 0;
  startedAt = Time::Real();
  CancelCalls("CountDown");
  CallLater("CountDown", kFirstTick, 1);
}

void WaWaJiCountDown::CountDown() {
  SCRIPTED(WaWaJiCountDown, CountDown);
  CurrentTime = static_cast<float>(std::ceil(Time::Real() - startedAt));
  labLeftTime->SetText(Helper::CovertNumberToHHMMSS(std::max(0.0f, TotalTime - CurrentTime), true));
  if (CurrentTime < TotalTime) return;
  CancelCalls("CountDown");
  if (!isGraping) RefreshWaWaJiInfo();
}

void WaWaJiCountDown::SetPlayingStatus(bool isplaying) {
  SCRIPTED(WaWaJiCountDown, SetPlayingStatus, isplaying);
  isGraping = isplaying;
  if (!isplaying && CurrentTime >= TotalTime) RefreshWaWaJiInfo();
}

void WaWaJiCountDown::RefreshWaWaJiInfo() {
  SCRIPTED(WaWaJiCountDown, RefreshWaWaJiInfo);
  Client::Send<Qm::CS_PacketClawToyInfoReq>();
}

void WawaJiStick::Start() { Stick = node->Find("stick"); }

void WawaJiStick::OnDrag(Vector2) { MoveSpot(GetTouchPos()); }

void WawaJiStick::OnPress(bool down) { MoveSpot(down ? GetTouchPos() : mCenter); }

Vector2 WawaJiStick::GetTouchPos() {
  SCRIPTED(WawaJiStick, GetTouchPos);
  const auto touch = InterfaceCamera::CurrentTouch();
  if (!touch) return mCenter;
  const Vector2 middle(InterfaceCamera::For(node)->GetCamera()->WorldToScreen(node->Position()));
  return (touch->position - middle) * InterfaceRoot::PixelSize();
}

void WawaJiStick::MoveSpot(Vector2 target) {
  SCRIPTED(WawaJiStick, MoveSpot, target);
  Vector2 offset = target - mCenter;
  if (const float length = glm::length(offset); length > distance) offset *= distance / length;
  touchedSpot->SetLocalPosition(Vector3(mCenter + offset, 0));
  const Vector3 lever = touchedSpot->LocalPosition() - Stick->LocalPosition();
  RotateStick(-glm::degrees(std::atan2(lever.x, lever.y)));
  ClientMsgDispatcher::Instance().Dispatch(MH_WaWaJiZhuaZi, MA_WaWaJiZhuaZi, {offset});
}

void WawaJiStick::RotateStick(float angle) {
  SCRIPTED(WawaJiStick, RotateStick, angle);
  Stick->SetAngles({0, 0, angle});
}
