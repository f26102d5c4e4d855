/*
 * Walks an avatar along a queue of route nodes, plays its clips and keeps it within the scene's
 * limits. MoveOnTime takes nodes from the front of `mRoute` and moves the avatar frame by frame,
 * following the ground's height and telling the `onMove` listeners about each step. StopMove drops
 * the rest of the route and runs the actions that AddMoveFinishAction held back. Freezing pauses
 * the walk but keeps the route. SetAnimator has to come before SetAnimatorController, which uses
 * the animator unchecked.
 */
#include "client/world/avatar/role_controller.hpp"

#include "client/world/avatar/role.hpp"
#include "client/world/scene/walk_ground.hpp"
#include "engine/base/time.hpp"

RECORD(RouteNode);
FIELDS(RouteNode, End, Position, Direction, Callfun);
CLASS(RoleController, LuaBehaviour);
FIELDS(RoleController, onMove, controller, mMoving, mSpeed, mCurrentMotion, targetObj, targetPos, targetpoint,
       targepos, enddistance);
METHODS(RoleController, Enqueue, Animator, UseGravity, Ranged, Position);
MAY_BE_NONE(RoleController, targetObj);
MAY_BE_NONE(RoleController, SetAnimatorController, value);

namespace {
constexpr float kHurry = 2;  // speed factor when riding or flying
int SignOf(float v) { return (v > 0) - (v < 0); }
}  // namespace

void RoleController::Wake() {
  LuaBehaviour::Wake();
  mMoving = false;
  mSpeed = 0.55f;
  mRoute.clear();
  if (!controller) controller = node->Get<CharacterController>();
  // Kept as the base for SetShoesHeight, which shifts the capsule from here.
  if (controller) center = controller->center;
}

// Clips

void RoleController::SetAnimator(::Animator* value) {
  SCRIPTED(RoleController, SetAnimator, value);
  animator = value;
}

void RoleController::SetAnimatorController(std::shared_ptr<AnimationController> value) {
  SCRIPTED(RoleController, SetAnimatorController, value);
  animator->SetController(value);
}

void RoleController::PlayAnimation(std::string name, float crossFadeTime, float starttime, float speed,
                                   bool dontUpdate) {
  SCRIPTED(RoleController, PlayAnimation, name, crossFadeTime, starttime, speed, dontUpdate);
  // Recorded even when there is no animator. IsPlayingAnim compares with this name, so it tells
  // what was requested last, not whether the clip still runs.
  mCurrentMotion = name;
  if (!animator) return;
  animator->speed = speed;
  if (crossFadeTime > 0)
    animator->CrossFade(name, crossFadeTime, starttime);
  else
    animator->Play(name, starttime);
}

bool RoleController::IsPlayingAnim(std::string anim) {
  SCRIPTED(RoleController, IsPlayingAnim, anim);
  return mCurrentMotion == anim;
}

// Walking

void RoleController::AddRouteNode(RouteNode node) { SCRIPTED(RoleController, AddRouteNode, node); }
void RoleController::BeginMoving(float speed) { SCRIPTED(RoleController, BeginMoving, speed); }
void RoleController::EndMoving() { SCRIPTED(RoleController, EndMoving); }
void RoleController::MoveToObject(float speed, Node* go, Qm::SOCIAL_ROOM_POS pos, int point, Vector3 p,
                                  float d) {
  SCRIPTED(RoleController, MoveToObject, speed, go, pos, point, p, d);
}

Routine RoleController::MoveForward(float speed) {
  SCRIPTED_ROUTINE(RoleController, MoveForward, speed);
  co_await EndOfFrame();
}

Routine RoleController::MoveOnTime() {
  SCRIPTED_ROUTINE(RoleController, MoveOnTime);
  Ref<Role> role = node->Get<Role>();
  mMoving = true;
  bool endsWalk = false;
  while (!mRoute.empty()) {
    // The node stays in the queue while frozen, so the walk resumes where it paused.
    if (frozen) {
      co_await EndOfFrame();
      continue;
    }
    RouteNode next = mRoute.front();
    mRoute.pop_front();
    // A node with a callback is a pause, not a place: the callback runs, and its result is the
    // number of seconds to wait. Its position and `End` flag are ignored.
    if (next.Callfun) {
      co_await Seconds(next.Callfun());
      continue;
    }
    endsWalk = next.End;
    // Taking the ground's rise out of the way leaves a level path; each step adds its own share of
    // height again. If ground and target both lie 0.3 higher, `way` has no vertical part.
    const float rise = WalkGround::HeightDifference(node->Position(), next.Position);
    Vector3 way = next.Position - Vector3(0, rise, 0) - node->Position();
    float distance = glm::length(way);
    Vector3 direction = Normalized(way);
    // A given direction sets only the facing, so the avatar can walk sideways or backwards;
    // otherwise it looks along its way.
    if (next.Direction != Vector3(0))
      node->LookAt(node->Position() + next.Direction);
    else if (distance > 0)
      node->LookAt(node->Position() + way);
    while (distance > 0) {
      if (frozen) {
        co_await EndOfFrame();
        continue;
      }
      // With two or more nodes still queued, the exact point is skipped to keep the walk fluent.
      // Otherwise the avatar is put right on it, and the zero distance ends the loop after one
      // last notification.
      if (IsArrivePosition(next.Position, direction)) {
        if (mRoute.size() > 1) break;  // goes on to the next node within this frame
        node->SetPosition(next.Position);
        distance = 0;
      } else {
        // At 0.55 units a second a frame of 0.02 seconds gives 0.011, or 0.022 when hurrying. The
        // cap at the remaining distance prevents overshooting.
        float step = std::min(Time::Frame() * mSpeed * (role && role->Hurries() ? kHurry : 1), distance);
        // This `next` is the place after the step and hides the route node of the same name.
        const Vector3 place = node->Position(), next = place + direction * step;
        node->SetPosition(next + Vector3(0, WalkGround::HeightDifference(place, next), 0));
        distance -= step;
      }
      if (role) role->TakePassenger(false);
      NotifyMoved();
      co_await EndOfFrame();
    }
  }
  mMoving = false;
  // The last place walked to decides through its `End` flag. `mMoving` is already false here, so a
  // finish action added from EndMoving runs at once.
  if (endsWalk) EndMoving();
}

// True if the next step would pass the target on both horizontal axes.
bool RoleController::IsArrivePosition(Vector3 target, Vector3 direction) const {
  Vector3 rest = target - (node->Position() + direction * mSpeed * Time::Frame());
  // Heading along x from 0.995 to 1 with a step of 0.011 leaves -0.006, opposite to the direction,
  // so x is passed; z with no movement and no rest matches as 0. A step that lands exactly on the
  // target doesn't count, and the caller's remaining distance ends the walk.
  return SignOf(rest.x) == -SignOf(direction.x) && SignOf(rest.z) == -SignOf(direction.z);
}

void RoleController::NotifyMoved() { onMove.Run("RoleController.onMove", node->Position()); }

void RoleController::StopMove() {
  SCRIPTED(RoleController, StopMove);
  mMoving = false;
  StopRoutine("MoveOnTime");
  mRoute.clear();
  // The list is emptied and the route cleared before the actions run, so an action may start a new
  // walk or add further actions without disturbing this loop.
  auto actions = std::exchange(finishActions, {});
  RunGuarded("RoleController.StopMove", [&] {
    for (auto& action : actions) action();
  });
}

void RoleController::AddMoveFinishAction(ActionCallBack cb) {
  SCRIPTED(RoleController, AddMoveFinishAction, cb);
  if (mMoving)
    finishActions.push_back(cb);
  else
    cb();
}

void RoleController::Frozen() {
  SCRIPTED(RoleController, Frozen);
  frozen = true;
  // Remembered because other clips may be requested meanwhile; UnFrozen restarts this one from its
  // beginning, at normal speed and without a fade.
  frozenMotion = mCurrentMotion;
}
void RoleController::UnFrozen() {
  SCRIPTED(RoleController, UnFrozen);
  frozen = false;
  PlayAnimation(frozenMotion, 0, 0, 1, false);
}

// Limits

void RoleController::IgnoreGravity(bool ignore) {
  SCRIPTED(RoleController, IgnoreGravity, ignore);
  useGravity = !ignore;
  // Ignoring gravity also removes the capsule, so code that uses `controller` has to test it
  // first.
  if (ignore && controller) DestroyNow(controller.get());
}

void RoleController::SetRange(Vector2 rangeX, Vector2 rangeZ) {
  SCRIPTED(RoleController, SetRange, rangeX, rangeZ);
  // (0, 0) lifts the limit on that axis, (-3, 3) sets one; both axes are replaced on each call.
  auto limit = [](Vector2 range) { return range.x == range.y ? std::nullopt : std::optional(range); };
  limitX = limit(rangeX);
  limitZ = limit(rangeZ);
}

// Checks both axes despite its name. `ranged` is taken before clamping: with a limit of (-3, 3),
// an x of 3.5 sets it and becomes 3.
void RoleController::CheckRangeZ() {
  SCRIPTED(RoleController, CheckRangeZ);
  Vector3 place = node->Position();
  ranged = false;
  if (limitX) {
    ranged = place.x < limitX->x || place.x > limitX->y;
    // The inner maximum keeps the bounds in order, as std::clamp is undefined when the upper one
    // is below the lower.
    place.x = std::clamp(place.x, limitX->x, std::max(limitX->x, limitX->y));
  }
  if (limitZ) {
    ranged |= place.z < limitZ->x || place.z > limitZ->y;
    place.z = std::clamp(place.z, limitZ->x, std::max(limitZ->x, limitZ->y));
  }
  node->SetPosition(place);
  if (const auto role = node->Get<Role>()) role->TakePassenger(false);
  NotifyMoved();
}

void RoleController::SetShoesHeight(float height) {
  SCRIPTED(RoleController, SetShoesHeight, height);
  // Computed from the saved centre, not the current one, so repeated calls don't add up: a centre
  // at 0.9 with shoes of 0.1 gives 0.8 each time.
  if (controller) controller->center = center - Vector3(0, height, 0);  // the capsule stays on the floor
}

Vector3 RoleController::Position() const {
  return node->Position() + (controller ? controller->center : Vector3(0));
}
