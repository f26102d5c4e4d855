/*
 * Polls the first finger once per frame to draw its feedback, and hands the clicks, drags and
 * presses of a widget to Upstairs. Update turns touch phases into OnPress and OnMove, with
 * `intouch` telling whether a touch is in progress. OnPress starts or stops the Repeat routine,
 * which clones `target` at `finger` through createEffect, while OnMove moves the tail. The start
 * of loading ends a touch too.
 */
#include "client/ui/overlay/touch_effects.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/core/upstairs.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "engine/input/input.hpp"
#include "engine/widgets/interface.hpp"

CLASS(TopTouchEffect, LuaBehaviour);
FIELDS(TopTouchEffect, target, tail);
CLASS(TouchCheck, LuaBehaviour);

namespace {
constexpr float kEffectSeconds = 0.5f, kRepeatSeconds = 0.3f;
}

void TopTouchEffect::Wake() {
  LuaBehaviour::Wake();
  instance = this;
  target->SetActive(false);
  tail->SetActive(false);
}

void TopTouchEffect::Start() { Listen(MH_Loading, MA_Start, {this, &TopTouchEffect::MousePressUp}); }

void TopTouchEffect::Update() {
  if (Input::KeyDown(Key::Escape)) CallLater("onQuitButtonClick", 0.1);
  if (Input::KeyDown(Key::Equals)) CallLater("onAppResetTest", 0.1);
  if (!intouch && !Input::TouchCount()) return;
  if (Upstairs::IsGaming()) {
    if (intouch) OnPress(false, finger);  // the match began during the touch
    return;
  }
  // The finger can be gone before its last phase was seen here, so the touch ends at the last
  // known place.
  if (!Input::TouchCount()) return OnPress(false, finger);
  const Touch& touch = Input::GetTouch(0);
  if (!intouch) {
    // Only a new touch counts: one that began during a match, or that loading has ended, gets no
    // effects until the finger is lifted and put down again.
    if (touch.phase == TouchPhase::Began) OnPress(true, touch.position);
  } else if (touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled) {
    OnPress(false, touch.position);
  } else if (touch.phase == TouchPhase::Moved) {
    OnMove(touch.position);
  }
}

void TopTouchEffect::OnPress(bool isPressed, Vector2 position) {
  SCRIPTED(TopTouchEffect, OnPress, isPressed, position);
  // Stops the routine on a press as well, so that two never run side by side.
  StopRoutine("Repeat");
  intouch = isPressed;
  if (isPressed) {
    finger = position;
    createEffect();
    Run(Repeat(kRepeatSeconds), "Repeat");
    tail->SetLocalPosition(ConverToLocal(position));
  } else {
    tail->SetActive(false);
    ismove = false;
  }
}

void TopTouchEffect::OnMove(Vector2 position) {
  SCRIPTED(TopTouchEffect, OnMove, position);
  finger = position;
  tail->SetLocalPosition(ConverToLocal(position));
  if (!std::exchange(ismove, true)) tail->SetActive(true);
}

Vector3 TopTouchEffect::ConverToLocal(Vector2 position) {
  const auto camera = InterfaceCamera::For(node);
  if (!camera) return {position, 0};
  // createEffect uses this result under `target`'s parent, so that parent and the tail's need the
  // same transform.
  Vector3 local = tail->Parent()->ToLocal(camera->GetCamera()->ScreenToWorld({position, 0}));
  local.z = 0;
  return local;
}

void TopTouchEffect::createEffect() {
  SCRIPTED(TopTouchEffect, createEffect);
  Ref<Node> effect = PrefabManager::Instantiate(target.get(), target->Parent());
  effect->SetLocalPosition(ConverToLocal(finger));
  effect->SetActive(true);
  // A copy lives 0.5 s and a held finger adds one every 0.3 s, so at most two overlap: the copy
  // made at 0 s is gone before the one made at 0.6 s.
  TimerManager::Instance().AddTimer(kEffectSeconds, TimerFinish([effect](Args) { Destroy(effect); }));
}

Routine TopTouchEffect::Repeat(float delay) {
  for (;;) {
    co_await Seconds(delay);
    createEffect();
  }
}

void TopTouchEffect::onQuitButtonClick() {
  SCRIPTED(TopTouchEffect, onQuitButtonClick);
  if (!Upstairs::SignsInByPlatform()) QuitAppWindow::Ask();  // else the platform asks
}

void TopTouchEffect::onAppResetTest() { SCRIPTED(TopTouchEffect, onAppResetTest); }

void TouchCheck::OnClick() {
  SCRIPTED(TouchCheck, OnClick);
  if (const auto touch = InterfaceCamera::CurrentTouch()) Upstairs::ClickScene(touch->position);
}

void TouchCheck::OnDrag(Vector2 delta) {
  SCRIPTED(TouchCheck, OnDrag, delta);
  Upstairs::DragScene(delta);
}

void TouchCheck::OnPress(bool isPressed) {
  SCRIPTED(TouchCheck, OnPress, isPressed);
  Upstairs::PressScene(isPressed);
}
