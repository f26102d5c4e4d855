#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/lists/chat_update_helper.hpp"

// Slides a panel in from one side or out to the other in 0.3 seconds. The first two updates of a slide hold
// still, so that a panel that is still being built does not jump.
class MoveHelper : public Object {
 public:
  MoveHelper(Node* root, VoidCallBack begin, VoidCallBack end);
  void enter();
  void leave();
  void update(Value seconds);
  void setPos(int side);  // at once: below 0 slid out, above 0 not yet in, 0 in view
  void Reverse();         // in from the left, out to the right
  void Normal();
  Vector3 curpos() const { return current; }
  bool ismove() const { return moving; }

 private:
  void Begin(Vector3 from, Vector3 to);
  Ref<Node> root;
  VoidCallBack onBegin, onEnd;
  Vector3 left{-600, 0, 0}, rest{0}, right{600, 0, 0}, from{0}, to{0}, current{0};
  bool reversed = false, moving = false;
  float elapsed = 0;
  int updates = 0;
};

// A panel of a window that slides in and out, and is destroyed when it has slid out.
class MoveInterface : public ChildWindow {
 public:
  MoveInterface(Node* panel, ChatInfo::ChatWindowUpdate* host);
  ~MoveInterface() override;
  void Enter();
  void Leave();
  bool isbusy() const { return mover.ismove(); }
  void setPos(int side);
  void Reverse();
  void Normal();
  virtual void beginMoveWork();  // overrides call the base
  virtual void endMoveWork();

  bool _isenter = false;  // true once the panel slides in

 private:
  ChatInfo::Host host;
  MoveHelper mover;
};

// Moves its object along points; `seconds` are the times from each point to the next, and the rest at the
// last.
class MovePipeLine : public LuaBehaviour {
 public:
  static void Begin(Node* target, std::vector<Vector3> points, std::vector<float> seconds,
                    VoidCallBack finish, VoidCallBack tick = nullptr);
  void Update() override;
  void OnPause(bool paused) override;
  void OnDisable() override { working = false; }

 private:
  void Work(float seconds);
  VoidCallBack onTick, onFinish;
  std::vector<Vector3> points;
  std::vector<float> times;
  float consumed = 0;
  bool working = false, ignoreNext = false;
};
