#pragma once
#include "client/core/lua_behaviour.hpp"

// Base of tappable things in a scene: the touch layer casts a ray and notifies the first one hit.
class SceneInputReceiver : public LuaBehaviour {
 public:
  static inline Vector3 lastHit{0};                 // last tapped point of the scene
  static void Tap(Vector2 screenPoint);             // taps the object at that point
  static bool ReachesScene(Vector2 screenPoint);    // true if no window takes taps or draws there
  static bool BelongsToScene(const Node* touched);  // true for the touch layer and signs, not windows
  static float Wheel();  // notches of the mouse wheel in this frame; 0 over a window
  void OnClick() override;
  void OnDrag(Vector2 dir) override;
  virtual void _OnClick();
  virtual void _OnDrag(Vector2 dir);
};

// A house of the community that is still closed.
class UnopenBuilding : public SceneInputReceiver {
 public:
  std::string budingName;
  void _OnClick() override;
};
