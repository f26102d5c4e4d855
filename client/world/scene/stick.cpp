/*
 * Turns finger positions into walking or camera movement. A press shows the touched parts and
 * either steers at once or, beyond `reach`, moves the centre under the finger; drags then pass
 * through MoveSpot, which measures from that centre, until release ends the movement and
 * recentres. Stick drives the avatar directly, or pans by messages without one, while Stick2 sends
 * rotation messages. Start has to run before the first press, as it sets the origin and `reach`.
 */
#include "client/world/scene/stick.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/screen.hpp"

CLASS(StickBase, LuaBehaviour);
FIELDS(StickBase, distance, touched, untouched, touchedSpot);
CLASS(Stick, StickBase);
FIELDS(Stick, AlwaysShow, mRole);
MAY_BE_NONE(Stick, mRole);
CLASS(Stick2, StickBase);

namespace {

void Tell(MsgAction action, Vector2 way) { ClientMsgDispatcher::Instance().Dispatch(MH_Room, action, {way}); }

Vector2 Unit(Vector2 v) { return v == Vector2(0) ? v : v / glm::length(v); }

float Heading(Vector2 way) {  // degrees, clockwise from up
  // Angle gives no side, so leftward ways are mirrored: (-1, 0) has 90 degrees to up and becomes
  // 270.
  float angle = way == Vector2(0) ? 0 : Angle({0, 1}, way);
  return way.x < 0 ? 360 - angle : angle;
}

}  // namespace

// Both sticks

void StickBase::Start() {
  center = {0, 0};
  start = Vector2(node->LocalPosition());
  const auto ring = touched.empty() || !touched[0] ? nullptr : touched[0]->Get<Widget>();
  // Without a ring `reach` is 0, so a press then moves the centre instead of steering.
  reach = ring ? static_cast<float>(ring->Width()) : 0;
  SetTouched(false);
}

void StickBase::SetTouched(bool touch) {
  SCRIPTED(StickBase, SetTouched, touch);
  for (auto& part : touched)
    if (part) part->SetActive(touch);
  for (auto& part : untouched)
    if (part) part->SetActive(!touch && ShowsAtRest());
}

// The stick's parent sits at the left edge of the screen, at half its height.
Vector2 StickBase::GetTouchPos() const {
  SCRIPTED(StickBase, GetTouchPos);
  const auto touch = InterfaceCamera::CurrentTouch();
  float size = InterfaceRoot::PixelSize();
  Vector2 point = touch ? touch->position : Vector2(0);
  return point * size - Vector2(0, size * static_cast<float>(Screen::Height()) / 2) - start;
}

// Uses the finger's absolute position rather than the delta, so errors don't add up.
void StickBase::OnDrag(Vector2) { MoveSpot(GetTouchPos()); }

bool StickBase::IsWithinReach(Vector2 point) const {
  return point != Vector2(0) && glm::length(point) < reach;
}

// Parts and knob move together, or the knob would stay behind at the old centre.
void StickBase::MoveCenter(Vector2 place) {
  center = place;
  for (auto* parts : {&touched, &untouched})
    for (auto& part : *parts)
      if (part) part->SetLocalPosition({center, 0});
  PlaceKnob({0, 0});
}
void StickBase::PlaceKnob(Vector2 fromCenter) {
  if (touchedSpot) touchedSpot->SetLocalPosition({center + fromCenter, 0});
}

// Walking

bool Stick::IsBlocked() const {
  if (Room::iswaitingenterposres || CoupleHouse::iswaitingenterposres) return true;
  Role* walker = mRole.get();
  if (!walker) return false;
  if (walker->player && walker->player->pos != Qm::SOCIAL_ROOM_POS::POS_NONE &&
      walker->player->pos != Qm::SOCIAL_ROOM_POS::POS_SWIM)
    return true;
  return walker->Data() && walker->Data()->mDriver != 0;
}

void Stick::Steer(Vector2 way) {
  Role* walker = mRole.get();
  if (!walker) {
    pans = true;
    return Tell(MA_MoveCamera, way);
  }
  // BeginMoving is called once per press; further drags just turn the walker.
  if (!isMoving && way != Vector2(0)) {
    walker->BeginMoving();
    isMoving = true;
  }
  walker->SetAngle(Heading(way));
  PlaceKnob(Unit(way) * distance);
}

void Stick::OnPress(bool pressed) {
  SCRIPTED(Stick, OnPress, pressed);
  SetTouched(pressed);
  if (pressed) {
    if (IsBlocked()) return;
    Vector2 point = GetTouchPos();
    if (IsWithinReach(point))
      Steer(point);
    else
      MoveCenter(point);
    return;
  }
  // Always end what this stick began, even if steering has been blocked since.
  Role* walker = mRole.get();
  if (walker && (isMoving || !IsBlocked()))
    walker->EndMoving();
  else if (!walker && (pans || !IsBlocked()))
    Tell(MA_MoveCamera, {0, 0});
  isMoving = pans = false;
  MoveCenter({0, 0});
}

void Stick::MoveSpot(Vector2 target) {
  SCRIPTED(Stick, MoveSpot, target);
  if (!IsBlocked()) Steer(target - center);
}

void Stick::OnDestroy() {
  LuaBehaviour::OnDestroy();
  // Stops a pan that is still running, since no release may follow.
  Tell(MA_MoveCamera, {0, 0});
}

// Turning the camera

Vector2 Stick2::Limited(Vector2 way) const { return Unit(way) * std::min(glm::length(way), distance); }

void Stick2::OnPress(bool pressed) {
  SCRIPTED(Stick2, OnPress, pressed);
  SetTouched(pressed);
  if (!pressed) {
    Tell(MA_RotateCamera, {0, 0});
    return MoveCenter({0, 0});
  }
  Vector2 point = GetTouchPos();
  if (IsWithinReach(point))
    MoveSpot(center + point);
  else
    MoveCenter(point);
}

void Stick2::MoveSpot(Vector2 target) {
  SCRIPTED(Stick2, MoveSpot, target);
  // Caps the message as well as the knob: with a distance of 60, a pull of (100, 0) sends (60, 0).
  Vector2 way = Limited(target - center);
  PlaceKnob(way);
  Tell(MA_RotateCamera, way);
}
