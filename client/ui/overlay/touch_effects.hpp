#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"

// Answers every touch with a small effect, again and again while the finger rests, and follows it with a tail
// when it moves. Also hands the back key on. It is silent during a match.
class TopTouchEffect : public LuaBehaviour, public Ears {
 public:
  static Maybe<TopTouchEffect> Instance() { return instance.get(); }

  Ref<Node> target;  // the effect: it begins when it is shown, and is copied for each touch
  Ref<Node> tail;

  void Wake() override;
  void Start() override;
  void Update() override;

  void onQuitButtonClick();
  void onAppResetTest();  // a script's, for testers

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

// On an invisible widget behind all windows: what reaches it belongs to the 3D world.
class TouchCheck : public LuaBehaviour {
 public:
  void OnClick() override;
  void OnDrag(Vector2 delta) override;
  void OnPress(bool isPressed) override;
};
