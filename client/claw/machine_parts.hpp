#pragma once
// The components on the claw machine and on its window.
#include "client/ui/widgets/count_down.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/widgets.hpp"

// The volume inside the claw's grip. A toy is tagged "wawa" and named by its item.
class CatchWaWa : public LuaBehaviour {
 public:
  void OnTriggerEnter(Component* collider) override;
  void OnTriggerExit(Component* collider) override;

  std::vector<int> GrapIds;  // in order of entry
  std::vector<Ref<RigidBody>> rigidbodies;
};

// The volume in the prize chute.
class GotWaWa : public LuaBehaviour {
 public:
  void OnTriggerEnter(Component* collider) override;

  int GotId = 0;  // the toy that fell in last
};

// Countdown to the machine's refill. Then requests the new toys, but not during a grab.
class WaWaJiCountDown : public CountDownLabel {
 public:
  static inline Ref<WaWaJiCountDown> Ins;
  void Wake() override;
  void StartCountDown(float totalTime);
  void SetPlayingStatus(bool isplaying);
  void RefreshWaWaJiInfo();

 private:
  void OnCountdownEnd() override;
  bool wasOverdue = false;  // the server's last time was already past
};

// The stick that steers the claw: sends the knob's offset as a local event.
class WawaJiStick : public LuaBehaviour, public DragReceiver {
 public:
  void Start() override;
  void OnDrag(Vector2 pixels) override;
  void OnPress(bool down) override;
  Vector2 GetTouchPos();
  void MoveSpot(Vector2 target);
  void RotateStick(float angle);

  float distance = 0;  // how far the knob travels
  Ref<Node> touchedSpot, Stick;
  Vector2 mCenter{0};
};
