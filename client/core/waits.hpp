#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"

// Coroutines that call `function` once: at the end of the last of `frames` frames, or after `seconds`.
Routine RunAfterFrames(int frames, MethodCallback3 function, Args parameters);
Routine RunAfterSeconds(float seconds, MethodCallback3 function, Args parameters);

// Calls `action` at once, then every `period` seconds, with 0, 1, 2 ... and itself. Restarts when shown.
class RepeatActionDone : public Component {
 public:
  using Action = Callback<void(int, RepeatActionDone*)>;
  static RepeatActionDone* Add(Node* object, Action callback, float seconds);  // adds another on every call
  void OnEnable() override;

 private:
  Routine Repeat();
  Action action;
  float period = 0;
};

// Waits some seconds of game time and then calls `fun`. Calls `tick` in every frame, also after the wait.
// Hiding the object stops both.
class CountDown : public Component {
 public:
  static CountDown* Begin(Node* target, float time, MethodCallback1 fun, MethodCallback1 tick = nullptr);
  void LateUpdate() override;

 private:
  Routine Wait(float time);
  MethodCallback1 finished, everyFrame;
};
