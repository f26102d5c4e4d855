/*
 * Builds delayed and repeated calls from coroutines. Two are plain routines that the caller runs;
 * the other two belong to components, where RepeatActionDone starts its loop in OnEnable and
 * CountDown starts its wait in Begin.
 */
#include "client/core/waits.hpp"

#include "engine/objects/node.hpp"

CLASS(RepeatActionDone, Component);
CLASS(CountDown, Component);

Routine RunAfterFrames(int frames, MethodCallback3 function, Args parameters) {
  for (int i = 0; i < frames; ++i) co_await EndOfFrame();
  function(parameters);
}

Routine RunAfterSeconds(float seconds, MethodCallback3 function, Args parameters) {
  co_await Seconds(seconds);
  function(parameters);
}

RepeatActionDone* RepeatActionDone::Add(Node* object, Action callback, float seconds) {
  SCRIPTED_STATIC(RepeatActionDone, Add, object, callback, seconds);
  auto* repeater = new RepeatActionDone;
  repeater->action = std::move(callback);
  repeater->period = seconds;
  // Attached only after action and period are set, because the loop that OnEnable starts calls the
  // action before its first wait.
  object->Attach(repeater);
  return repeater;
}

void RepeatActionDone::OnEnable() { Run(Repeat(), "Repeat"); }

Routine RepeatActionDone::Repeat() {
  for (int i = 0;; ++i) {
    action(i, this);
    co_await Seconds(period);
  }
}

CountDown* CountDown::Begin(Node* target, float time, MethodCallback1 fun, MethodCallback1 tick) {
  SCRIPTED_STATIC(CountDown, Begin, target, time, fun, tick);
  auto* countDown = target->GetOrAdd<CountDown>();
  countDown->finished = std::move(fun);
  countDown->everyFrame = std::move(tick);
  // A second Begin on the same node reuses the component. Without this stop, the older wait would
  // call the new `finished` too early.
  countDown->StopRoutine("Wait");
  countDown->Run(countDown->Wait(time), "Wait");
  return countDown;
}

void CountDown::LateUpdate() { everyFrame(); }

Routine CountDown::Wait(float time) {
  co_await Seconds(time);
  finished();
}
