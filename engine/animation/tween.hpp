#pragma once
#include "engine/animation/fadeable.hpp"
#include "engine/common.hpp"

// OutQuad and OutQuart slow down towards the end; OutBack overshoots and returns.
ENUM(Ease, Default, Linear, OutQuad, OutQuart, OutBack, InOut);
float Eased(Ease ease, float t);

// Animates an object over time: Tween::Move(node, {0, 2, 0},
// 0.3f).After(0.1f).With(Ease::OutBack).Then(callback). Several can run on one object; a new tween replaces
// the older one of its kind, except by Run, and drops its callbacks. Hiding or destroying the object ends
// them.
class Tween {
 public:
  enum class Repeat { Once, FromStart, BackAndForth };
  struct Running;

  static Tween Move(Node* node, Vector3 to, float seconds, bool local = true);
  static Tween MoveAlong(Node* node, std::vector<Vector3> points, float seconds,
                         bool local = true);  // a Bezier curve
  static Tween MoveThrough(Node* node, std::vector<Vector3> points, std::vector<float> seconds,
                           bool local = true);
  static Tween Turn(Node* node, Vector3 angles, float seconds, bool local = true);
  static Tween LookAt(Node* node, Vector3 point, float seconds);  // uses the node's position at the call
  static Tween Scale(Node* node, Vector3 to, float seconds);
  static Tween Fade(Node* node, float alpha, float seconds = 0.3f);              // fades the whole subtree
  static Tween Run(Node* node, float seconds, std::function<void(float)> step);  // `step` gets 0 to 1, eased

  Tween& After(float seconds);
  Tween& With(Ease ease);
  Tween& Repeated(Repeat repeat);
  Tween& Queued();  // starts after the object's current tweens
  Tween& Then(Callback<void()> finished);
  void Stop();
  bool IsRunning() const;

  static void Stop(Node* node);  // stops all tweens of `node`, without callbacks
  static bool IsRunning(const Node* node);

  explicit Tween(std::shared_ptr<Running> running) : running(std::move(running)) {}

 private:
  std::shared_ptr<Running> running;
};
