#pragma once
#include "engine/base/callback.hpp"
#include "engine/base/reflect.hpp"

class Node;

// What the engine tells a component, by the names of its methods.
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

// A part of a node's behaviour. The steps of its life, in order: woken (with all others of a new tree, or at
// the first activation of a hidden one), enabled, started before its first frame, updated each frame while it
// is active, disabled, destroyed. An exception in a step is logged and ends only that step.
class Component : public Object {
 public:
  virtual void Wake() {}
  virtual void OnEnable() {}
  virtual void Start() {}
  // Whoever overrides these is called each frame; the bodies here take the component off the list.
  virtual void Update() { updates &= ~1; }
  virtual void LateUpdate() { updates &= ~2; }
  virtual void FixedUpdate() { updates &= ~4; }
  virtual void OnDisable() {}
  void End() override;

  virtual void OnPause(bool /*paused*/) {}  // the application
  virtual void OnFocus(bool /*gained*/) {}
  virtual void OnQuit() {}
  virtual void OnVisible(bool /*visible*/) {}  // to any camera
  virtual void OnTriggerEnter(Component* /*collider*/) {}
  virtual void OnTriggerExit(Component* /*collider*/) {}
  virtual void OnClick() {}
  virtual void OnPress(bool /*down*/) {}
  virtual void OnDrag(Vector2 /*pixels*/) {}

  // How the engine calls all of the above: the scripts' replacement or the method, then a script object's
  // step.
  void TakeStep(LifeStep step, const Value& argument = {});
  static void ReplaceStep(const reflect::ClassInfo& of, LifeStep step, std::shared_ptr<ScriptFunction> body);
  static void ForgetReplacedSteps();

  Node* node = nullptr;  // that it belongs to, for as long as it lives
  Node* GetNode() const { return node; }
  bool Enabled() const { return enabled; }
  void SetEnabled(bool on);
  bool IsActive() const { return running; }  // active in the hierarchy, and enabled

  // Routines end when the component is disabled, hidden or destroyed; on a hidden one none starts.
  RoutineHandle Run(Routine routine, std::string_view name = {});
  // A method by its name, with no or one argument; from scripts also a function or a routine.
  RoutineHandle StartRoutine(const Value& routine, Value argument = {});
  void StopRoutine(const Value& routine);  // all of a name, or the one that StartRoutine gave
  void StopAllRoutines() { Routines::Stop(this); }

  // Calls a method by name after some seconds of game time, and again each `every` seconds. It also fires
  // while the object is hidden, and ends with the component.
  void CallLater(std::string_view method, double seconds, double every = 0);
  void CancelCalls(std::string_view method = {});
  bool IsCallPending(std::string_view method) const;

  std::string Place(std::string_view step) const;  // "RoomWindow.Update at UI/RoomWindow", for logs

 protected:
  // For a component that has a script object. True when that has the step, and so wants it again.
  virtual bool HandStepOn(LifeStep /*step*/, const Value& /*argument*/) { return false; }
  virtual Value CallByName(std::string_view method, const std::vector<Value>& arguments);

 private:
  friend void RunDelayedCalls();
  friend class Node;
  friend class World;
  friend struct ComponentFields;
  void Refresh(bool active);  // enables or disables when something has changed

  void OwnStep(LifeStep step, const Value& argument);

  const reflect::ClassInfo* knownClass = nullptr;
  bool enabled = true, woken = false, running = false, started = false;
  std::uint8_t updates = 7;
};
