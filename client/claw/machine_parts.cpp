/*
 * Handles the moving parts of the claw machine as four separate components. Two trigger volumes
 * recognise toys by tag and name: one tracks those inside the grip, the other records the one that
 * dropped and removes it. A countdown requests new toys when it ends, or after the grab that was
 * under way. The stick turns touches into a limited offset, which it shows and sends on.
 */
#include "client/claw/machine_parts.hpp"

#include "client/protocol/messages/claw_machine.hpp"

CLASS(CatchWaWa, LuaBehaviour);
FIELDS(CatchWaWa, GrapIds, rigidbodies);
CLASS(GotWaWa, LuaBehaviour);
FIELDS(GotWaWa, GotId);
CLASS(WaWaJiCountDown, CountDownLabel);
FIELDS(WaWaJiCountDown, Ins);
CLASS(WawaJiStick, LuaBehaviour);
FIELDS(WawaJiStick, distance, touchedSpot, Stick, mCenter);

namespace {

// Returns a toy's item code; 0 for other objects.
int ToyOf(const Component* collider) {
  // A name that isn't a number also gives 0, so such an object is treated as no toy.
  return collider && collider->node->tag == "wawa" ? std::atoi(collider->node->name.c_str()) : 0;
}

Routine DestroyLater(Ref<Node> toy) {
  co_await Seconds(1);
  // The toy may already be gone after the wait, hence the check.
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
  // Removes a single entry, because toys of one kind share an id: with 7, 7 in the grip, one
  // leaving must keep the other 7.
  if (auto listed = std::ranges::find(GrapIds, toy); listed != GrapIds.end()) GrapIds.erase(listed);
  // Also drops bodies that no longer exist, so the two lists need not match in length or order.
  std::erase_if(rigidbodies, [&](auto& body) { return !body || body->node == collider->node; });
}

void GotWaWa::OnTriggerEnter(Component* collider) {
  const int toy = ToyOf(collider);
  if (!toy) return;
  GotId = toy;
  LogInfo("掉进奖池成功");
  Run(DestroyLater(collider->node));
}

void WaWaJiCountDown::Wake() {
  CountDownLabel::Wake();
  Ins = this;
}

// The first overdue time is used as it is; a second in a row waits ten seconds, so overdue answers
// don't cause requests without pause. Given -3 twice, it begins with -3, then with 10. A positive
// time clears the state.
void WaWaJiCountDown::StartCountDown(float totalTime) {
  SCRIPTED(WaWaJiCountDown, StartCountDown, totalTime);
  constexpr float kBetweenOverdueRequests = 10;
  const bool wasAlso = std::exchange(wasOverdue, totalTime <= 0);
  Begin(wasOverdue && wasAlso ? kBetweenOverdueRequests : totalTime);
}

void WaWaJiCountDown::OnCountdownEnd() {
  if (!isGraping) RefreshWaWaJiInfo();
}

// Makes up for the request that OnCountdownEnd held back: if time ran out during the grab, it is
// sent as the grab ends.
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

// Letting go moves the knob to the centre, which also sends a zero offset.
void WawaJiStick::OnPress(bool down) { MoveSpot(down ? GetTouchPos() : mCenter); }

// Gives the touch relative to the middle of this node, scaled from screen pixels to interface
// units. Without a touch it gives the centre.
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
  // Shortens the offset but keeps its direction: with distance 50, an offset of 60, 80 has length
  // 100 and becomes 30, 40.
  if (const float length = glm::length(offset); length > distance) offset *= distance / length;
  touchedSpot->SetLocalPosition(Vector3(mCenter + offset, 0));
  const Vector3 lever = touchedSpot->LocalPosition() - Stick->LocalPosition();
  // The angle is measured from straight up and negated because positive angles turn anticlockwise:
  // a knob up and right by equal amounts gives -45.
  RotateStick(-glm::degrees(std::atan2(lever.x, lever.y)));
  ClientMsgDispatcher::Instance().Dispatch(MH_WaWaJiZhuaZi, MA_WaWaJiZhuaZi, {offset});
}

void WawaJiStick::RotateStick(float angle) {
  SCRIPTED(WawaJiStick, RotateStick, angle);
  Stick->SetAngles({0, 0, angle});
}
