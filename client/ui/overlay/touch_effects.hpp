#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"

// Shows a small effect at a touch, repeated while the finger is down, and a tail that follows its moves. Also
// handles the back key. No effects during a round, a wedding or a replay.
class TopTouchEffect : public LuaBehaviour, public Ears {
 public:
  static Maybe<TopTouchEffect> Instance() { return instance.get(); }

  Ref<Node> target;  // the effect, which starts when shown; copied for each touch
  Ref<Node> tail;

  void Wake() override;
  void Start() override;
  void Update() override;

  void onQuitButtonClick();
  void onAppResetTest();  // for testers' scripts

 private:
  using LuaBehaviour::OnPress;
  void OnPress(bool isPressed, Vector2 position);
  void OnMove(Vector2 position);
  Vector3 ConverToLocal(Vector2 position);
  void createEffect();
  Routine Repeat(float delay);
  void MousePressUp(Args) { OnPress(false, {}); }

  static inline Ref<TopTouchEffect> instance;
  Vector2 finger{0};
  bool intouch = false, ismove = false;
};

// On an invisible widget behind all windows: passes its touches to the 3D world.
class TouchCheck : public LuaBehaviour {
 public:
  void OnClick() override;
  void OnDrag(Vector2 delta) override;
  void OnPress(bool isPressed) override;
};
