#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/protocol/records/rooms.hpp"
#include "client/world/avatar/route_node.hpp"
#include "engine/animation/animator.hpp"
#include "engine/physics/physics.hpp"

class Role;

// Plays an avatar's clips, and moves it along a route, or by the stick within the scene's limits.
class RoleController : public LuaBehaviour {
 public:
  Ref<CharacterController> controller;
  CallbackList<Vector3> onMove;  // with the new position, each step
  bool mMoving = false;          // a route is being walked
  float mSpeed = 0.55f;          // units a second
  std::string mCurrentMotion;    // the last requested clip
  std::deque<RouteNode> mRoute;
  // The target of MoveToObject, which is in Lua.
  Ref<Node> targetObj;
  Qm::SOCIAL_ROOM_POS targetPos{};
  int targetpoint = -1;
  Vector3 targepos{0};
  float enddistance = 0;

  void SetAnimator(::Animator* animator);
  ::Animator* Animator() const { return animator.get(); }
  void SetAnimatorController(std::shared_ptr<AnimationController> controller);
  void PlayAnimation(std::string name, float crossFadeTime, float starttime, float speed, bool dontUpdate);
  bool IsPlayingAnim(std::string anim);

  void AddRouteNode(RouteNode node);  // in Lua: queues it, and starts walking
  void Enqueue(RouteNode node) { mRoute.push_back(std::move(node)); }
  void BeginMoving(float speed);
  void EndMoving();
  void MoveToObject(float speed, Node* go, Qm::SOCIAL_ROOM_POS pos, int point, Vector3 p, float d);
  Routine MoveForward(float speed);
  Routine MoveOnTime();
  void StopMove();
  void AddMoveFinishAction(ActionCallBack cb);  // runs `cb` when the walk stops; at once if not moving
  void Frozen();
  void UnFrozen();
  void IgnoreGravity(bool ignore);
  bool UseGravity() const { return useGravity; }
  void SetRange(Vector2 rangeX, Vector2 rangeZ);  // (min, max); equal values mean no limit
  void CheckRangeZ();
  bool Ranged() const { return ranged; }  // true if the last check found the avatar outside
  void SetShoesHeight(float height);
  Vector3 Position() const;  // the camera follows this point

  void Wake() override;

 private:
  bool IsArrivePosition(Vector3 target, Vector3 direction) const;
  void NotifyMoved();

  Ref<::Animator> animator;
  bool ranged = false, useGravity = false, frozen = false;
  std::optional<Vector2> limitX, limitZ;
  Vector3 center{0};  // centre of the capsule, without shoes
  std::string frozenMotion;
  std::vector<ActionCallBack> finishActions;
};
