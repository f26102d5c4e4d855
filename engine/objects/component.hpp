#pragma once
#include "engine/base/callback.hpp"
#include "engine/base/reflect.hpp"

class Node;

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

  Node* node = nullptr;  // that it belongs to, for as long as it lives
  Node* GetNode() const { return node; }
  bool Enabled() const { return enabled; }
  void SetEnabled(bool on);
  bool IsActive() const { return running; }  // active in the hierarchy, and enabled

  // Routines end when the component is disabled, hidden or destroyed; on a hidden one none starts.
  RoutineHandle Run(Routine routine, std::string_view name = {});
  RoutineHandle StartRoutine(std::string_view method,
                             Value argument = {});  // by name, with no or one argument
  void StopRoutine(std::string_view method) { Routines::Stop(this, method); }
  void StopAllRoutines() { Routines::Stop(this); }

  // Calls a method by name after some seconds of game time, and again each `every` seconds. It also fires
  // while the object is hidden, and ends with the component.
  void CallLater(std::string_view method, double seconds, double every = 0);
  void CancelCalls(std::string_view method = {});
  bool IsCallPending(std::string_view method) const;

  std::string Place(std::string_view step) const;  // "RoomWindow.Update at UI/RoomWindow", for logs

 private:
  friend class Node;
  friend class World;
  friend struct ComponentFields;
  void Refresh(bool active);  // enables or disables when something has changed

  bool enabled = true, woken = false, running = false, started = false;
  std::uint8_t updates = 7;
};
