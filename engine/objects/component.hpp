#pragma once
#include "engine/base/callback.hpp"
#include "engine/base/reflect.hpp"

class Node;

// The engine's calls to a component, by method name.
enum class LifeStep {
  Update,
  LateUpdate,
  FixedUpdate,
  Wake,
  OnEnable,
  Start,
  OnDisable,
  OnDestroy,
  OnPause,
  OnFocus,
  OnQuit,
  OnVisible,
  OnTriggerEnter,
  OnTriggerExit,
  OnClick,
  OnPress,
  OnDrag
};
const char* NameOf(LifeStep step);
std::optional<LifeStep> LifeStepNamed(std::string_view name);

// A part of a node's behaviour. Its lifecycle: woken (with all others of a new tree, or when a hidden one is
// first activated), enabled, started before its first frame, updated each frame while active, disabled,
// destroyed. An exception in a step is logged and ends only that step.
class Component : public Object {
 public:
  virtual void Wake() {}
  virtual void OnEnable() {}
  virtual void Start() {}
  // Overrides are called each frame, FixedUpdate each fixed step; these defaults unregister the component.
  virtual void Update() { updates &= ~1; }
  virtual void LateUpdate() { updates &= ~2; }
  virtual void FixedUpdate() { updates &= ~4; }
  virtual void OnDisable() {}
  void End() override;

  virtual void OnPause(bool /*paused*/) {}  // when the app pauses or resumes
  virtual void OnFocus(bool /*gained*/) {}
  virtual void OnQuit() {}
  virtual void OnVisible(bool /*visible*/) {}  // when a camera starts or stops seeing it
  virtual void OnTriggerEnter(Component* /*collider*/) {}
  virtual void OnTriggerExit(Component* /*collider*/) {}
  virtual void OnClick() {}
  virtual void OnPress(bool /*down*/) {}
  virtual void OnDrag(Vector2 /*pixels*/) {}

  // Runs a step: a script's replacement or the method, then the same step of a script object.
  void RunStep(LifeStep step, const Value& argument = {});
  static void ReplaceStep(const reflect::ClassInfo& of, LifeStep step, std::shared_ptr<ScriptFunction> body);
  static void ForgetReplacedSteps();

  Node* node = nullptr;  // the node that owns this component
  Node* GetNode() const { return node; }
  bool Enabled() const { return enabled; }
  void SetEnabled(bool on);
  bool IsActive() const { return running; }  // active in the hierarchy, and enabled

  // Routines end when the component is disabled, hidden or destroyed, and do not start then.
  RoutineHandle Run(Routine routine, std::string_view name = {});
  // Starts a method by name, with up to one argument; in scripts also a function or routine.
  RoutineHandle StartRoutine(const Value& routine, Value argument = {});
  void StopRoutine(const Value& routine);  // by name, or the one StartRoutine returned
  void StopAllRoutines() { Routines::Stop(this); }

  // Calls a method after some seconds of game time, then again each `every` seconds, if set. Also works while
  // the object is hidden; ends with the component.
  void CallLater(std::string_view method, double seconds, double every = 0);
  void CancelCalls(std::string_view method = {});
  bool IsCallPending(std::string_view method) const;

  std::string StepName(std::string_view step) const;  // "RoomWindow.Update at UI/RoomWindow", for logs

 protected:
  // For components with a script object: calls its `step`, and returns true if it has one.
  virtual bool RunScriptStep(LifeStep /*step*/, const Value& /*argument*/) { return false; }
  virtual Value CallByName(std::string_view method, const std::vector<Value>& arguments);

 private:
  friend void RunDelayedCalls();
  friend class Node;
  friend class World;
  friend struct ComponentFields;
  void Refresh(bool active);  // calls OnEnable or OnDisable on a change

  void RunOwnStep(LifeStep step, const Value& argument);

  const reflect::ClassInfo* knownClass = nullptr;
  bool enabled = true, woken = false, running = false, started = false;
  std::uint8_t updates = 7;
};
