// An avatar's movement, and its use of furniture in a scene.
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/random.hpp"
#include "engine/base/time.hpp"

RECORD(AnimRandTimeCell);
FIELDS(AnimRandTimeCell, animname, basetime, randtime);

// A basetime of 3 and a randtime of 2 give a length between 3 and 5 seconds, drawn anew at each
// call.
float AnimRandTimeCell::time() const { return basetime + Random(0.0f, randtime); }

// Places

void Role::MoveTo(Vector3 position, Vector3 direction, bool end) {
  SCRIPTED(Role, MoveTo, position, direction, end);
  // Callers give points on the ground, while the node stands higher by the height of the shoes.
  // SetPosition adds the same height and GetPosition takes it off again, so callers never deal
  // with it.
  controller->AddRouteNode({position + Vector3(0, mShoesHeight, 0), direction, end});
  StopRoutine("ShowWaterEffect");
}
void Role::SetPosition(Vector3 position) {
  SCRIPTED(Role, SetPosition, position);
  node->SetPosition(position + Vector3(0, mShoesHeight, 0));
}
Vector3 Role::GetPosition() {
  SCRIPTED(Role, GetPosition);
  return node->Position() - Vector3(0, mShoesHeight, 0);
}
void Role::SetDirection(Vector3 direction) {
  SCRIPTED(Role, SetDirection, direction);
  // A zero direction names no point to look at, so the avatar keeps its facing.
  if (direction != Vector3(0)) node->LookAt(node->Position() + direction);
}
// Turns the body smoothly after the avatar's node, which turns at once. A newly placed avatar skips this.
void Role::TurnBody() {
  constexpr float kTurnSeconds = 0.15f, kLongestStep = 0.25f;
  constexpr float kSudden = 0.985f;  // cosine of half of 20 degrees
  const Placement now{node->Parent(), node->Position(), node->Rotation()};
  // Without a stored stance, as at the first call or after OnEnable, the avatar counts as not
  // having moved or turned.
  const Placement before = std::exchange(stance, now).value_or(now);
  // A new parent, or more than 0.25 units since the last call, is a jump and not a step.
  const bool isPlaced = before.parent != now.parent || glm::distance(before.place, now.place) > kLongestStep;
  // The dot product of two rotations is the cosine of half the angle between them. A turn of 30
  // degrees gives 0.966 and is smoothed; one of 10 degrees gives 0.996 and is followed at once.
  // The absolute value is needed because a quaternion and its negative are the same rotation.
  const bool turns = std::abs(glm::dot(before.facing, now.facing)) < kSudden;
  if (turning <= 0 && (isPlaced || !turns)) return;
  if (turns && !isPlaced) {
    // Expresses the body's old facing relative to the node's new one, so that the body at first
    // looks where it looked before. The present local rotation is included, so a turn that begins
    // during another goes on from the angle reached.
    turnedFrom = glm::inverse(now.facing) * before.facing * body->LocalRotation();
    turning = kTurnSeconds;
  }
  // The time left sets the share of the old facing that remains: with 0.10 of 0.15 seconds left,
  // two thirds of the turn are still to come. At 0 the body is in line with the node, which a
  // placed avatar reaches at once.
  turning = isPlaced ? 0 : std::max(turning - Time::Frame(), 0.0f);
  body->SetLocalRotation(glm::slerp(Quaternion(1, 0, 0, 0), turnedFrom, turning / kTurnSeconds));
}
void Role::setRotation(Vector3 angles) {
  SCRIPTED(Role, setRotation, angles);
  node->SetAngles(angles);
}
Vector3 Role::GetRotation() {
  SCRIPTED(Role, GetRotation);
  return node->Angles();
}
void Role::Rotate(float deltaRadian) {
  SCRIPTED(Role, Rotate, deltaRadian);
  node->Turn({0, 1, 0}, glm::degrees(deltaRadian));
}
// Gives the ground coordinates of the player's own avatar, whichever avatar is asked: a node at
// (3, 1, 5) gives (3, 5).
Vector2 Role::Location() {
  SCRIPTED(Role, Location);
  Vector3 place = RoleManager::Instance().Self()->node->Position();
  return {place.x, place.z};
}
// An avatar that occupies a position in a room does not hurry, even with a ride or while flying.
// One without a player entry counts as free.
bool Role::Hurries() const {
  bool isFree = !player || player->pos == Qm::SOCIAL_ROOM_POS::POS_NONE;
  return isFree && (MountID() != 0 || (mRoleData && mRoleData->isFlying()));
}

// Steering and walking up to furniture are in Lua.
void Role::SetAngle(float angle) { SCRIPTED(Role, SetAngle, angle); }
void Role::BeginMoving() { SCRIPTED(Role, BeginMoving); }
void Role::EndMoving() { SCRIPTED(Role, EndMoving); }
void Role::UseWawaji() { SCRIPTED(Role, UseWawaji); }
void Role::UseObject(Qm::SOCIAL_ROOM_POS pos, int point, Vector3 p, Vector3 d) {
  SCRIPTED(Role, UseObject, pos, point, p, d);
}
void Role::MoveAndTryToUseObj(Node* go, Qm::SOCIAL_ROOM_POS pos, int point, Vector3 targetpos, float d) {
  SCRIPTED(Role, MoveAndTryToUseObj, go, pos, point, targetpos, d);
}
void Role::StandUp(Vector3 pos, Vector3 dir) { SCRIPTED(Role, StandUp, pos, dir); }
void Role::TakeAction(int action) { SCRIPTED(Role, TakeAction, action); }
bool Role::TakeActionOnPos(int action) {
  SCRIPTED(Role, TakeActionOnPos, action);
  return false;
}

// Clips

void Role::PlayAnimation(std::string animation, float crossFadeTime, float starttime, float speed,
                         bool dontUpdate) {
  SCRIPTED(Role, PlayAnimation, animation, crossFadeTime, starttime, speed, dontUpdate);
  // Emptying the list ends the idle loop at its next check, so that it does not replace the clip
  // asked for here.
  idleClips.clear();
  controller->PlayAnimation(animation, crossFadeTime, starttime, speed, dontUpdate);
}
bool Role::IsPlayingAnim(std::string anim) {
  SCRIPTED(Role, IsPlayingAnim, anim);
  return controller->IsPlayingAnim(anim);
}
void Role::PlayAnimationRandTimeLoop(std::vector<AnimRandTimeCell> cells) {
  SCRIPTED(Role, PlayAnimationRandTimeLoop, cells);
  idleClips = cells;
  // Stopped first, so that two loops never play from the list side by side.
  StopRoutine("PlayAnimationRandTimeLoopPipe");
  StartRoutine("PlayAnimationRandTimeLoopPipe");
}
Routine Role::PlayAnimationRandTimeLoopPipe() {
  SCRIPTED_ROUTINE(Role, PlayAnimationRandTimeLoopPipe);
  co_await NextFrame();
  for (std::size_t i = 0; !idleClips.empty(); ++i) {
    AnimRandTimeCell cell = idleClips[i % idleClips.size()];
    // Goes straight to the controller, because Role::PlayAnimation would empty idleClips and end
    // this loop after one clip. The clips come in order and repeat: with two clips, i = 2 plays
    // the first again. Each wait is drawn anew by cell.time().
    controller->PlayAnimation(cell.animname, 0.2f, 0, 1, false);
    co_await Seconds(cell.time());
  }
}

// Furniture. The scenes' seats are oriented to fit these fixed offsets.

void Role::HideExtrasAndStop() {
  HideWing();
  // This takes away the baby and the ride, too.
  HidePet();
  controller->StopMove();
}

// The parent has to be set first, since the position and angles that follow are relative to the
// furniture. Without a clip the current animation and the idle loop go on.
void Role::SitOn(Node* furniture, Vector3 position, Vector3 angles, const char* clip) {
  HideExtrasAndStop();
  node->SetParent(furniture);
  node->SetLocalPosition(position);
  node->SetLocalAngles(angles);
  if (clip) PlayAnimation(clip, 0, 0, 1, false);
}

void Role::UseChair(Node* go) {
  SCRIPTED(Role, UseChair, go);
  SitOn(go, {0, 0, 0.03f}, {90, 0, 0}, RoleMotion::SIT1);
}
void Role::UseTangyi(Node* go) {
  SCRIPTED(Role, UseTangyi, go);
  SitOn(go, {0, 0, 0.1f}, {90, 0, 0}, RoleMotion::TANGYI1);
}
void Role::UseHorse(Node* go) {
  SCRIPTED(Role, UseHorse, go);
  SitOn(go, {0, 0, -0.68f}, {0, 90, 90}, RoleMotion::MUMA1);
}
void Role::UseSwing(Node* go) {  // the room plays the matching clips
  SCRIPTED(Role, UseSwing, go);
  SitOn(go, {-0.4f, 0, 0}, {-90, -90, 0}, nullptr);
}
// Two places: point 0 is one of them, and any other number means the other.
void Role::UseDoll(Node* go, int point) {
  SCRIPTED(Role, UseDoll, go, point);
  if (point != 0)
    SitOn(go, {-1.01f, 0.19f, 0}, {90, 0, 0}, RoleMotion::WAWAR);
  else
    SitOn(go, {0.23f, -0.94f, 0.06f}, {90, 0, 0}, RoleMotion::WAWAL);
}
// Only point 2 has a place and clip of its own; all other points share one.
void Role::UseHouseChair(Node* go, int point) {
  SCRIPTED(Role, UseHouseChair, go, point);
  if (point != 2)
    SitOn(go, {-0.02f, 0, -0.02f}, {0, -90, -90}, RoleMotion::HOUSESIT1);
  else
    SitOn(go, {0, 0, -0.01f}, {90, 0, 0}, RoleMotion::HOUSESIT3);
}
void Role::UseHouseBed(Node* go) {
  SCRIPTED(Role, UseHouseBed, go);
  SitOn(go, {0, 0, 0}, {90, 0, 0}, RoleMotion::HOUSEBED);
}
void Role::UseSwimmingPool(Vector3 p, Vector3 d) {
  SCRIPTED(Role, UseSwimmingPool, p, d);
  if (p.x >= 10000) return;  // no place in the pool
  HideShoes();
  HideExtrasAndStop();
  // In contrast to SitOn this is a place in the world, and the parent stays. It is used as given,
  // without the height of shoes that SetPosition would add.
  node->SetPosition(p);
  SetDirection(d);
  PlayAnimation(RoleMotion::SWIM1, 0, 0, 1, false);
}
