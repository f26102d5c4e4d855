#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/widgets.hpp"

class Role;

// Base of both sticks: parts shown while touched, a knob, and a centre that moves under the finger if the
// touch begins too far away. Positions are layout units from the stick's start.
class StickBase : public LuaBehaviour, public DragReceiver {
 public:
  float distance = 60;  // from the centre to the knob, at most
  std::vector<Ref<Node>> touched, untouched;
  Ref<Node> touchedSpot;

  Vector2 GetTouchPos() const;
  void SetTouched(bool touch);
  void OnDrag(Vector2 delta) override;
  virtual void MoveSpot(Vector2 target) = 0;
  void Start() override;

 protected:
  virtual bool ShowsAtRest() const { return false; }
  void MoveCenter(Vector2 place);
  void PlaceKnob(Vector2 fromCenter);
  bool IsWithinReach(Vector2 point) const;
  Vector2 center{0}, start{0};
  float reach = 0;
};

// Walks an avatar; without one it pans the camera.
class Stick : public StickBase {
 public:
  bool AlwaysShow = false;  // shows the stick also while not touched
  Ref<Role> mRole;

  void OnPress(bool pressed) override;
  void MoveSpot(Vector2 target) override;
  void OnDestroy() override;

 private:
  bool ShowsAtRest() const override { return AlwaysShow; }
  bool IsBlocked() const;  // true if the avatar sits, rides along, or waits for a place
  void Steer(Vector2 way);
  bool isMoving = false, pans = false;
};

// Turns the camera.
class Stick2 : public StickBase {
 public:
  void OnPress(bool pressed) override;
  void MoveSpot(Vector2 target) override;

 private:
  Vector2 Limited(Vector2 way) const;
};
