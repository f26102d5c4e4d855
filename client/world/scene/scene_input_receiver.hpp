#pragma once
#include "client/core/lua_behaviour.hpp"

// The base of things in a scene that can be tapped: the touch layer casts a ray and tells the first that it
// hits.
class SceneInputReceiver : public LuaBehaviour {
 public:
  static inline Vector3 lastHit{0};          // where the latest tap met the scene
  static void Tap(Vector2 screenPoint);      // what lies there is told
  static bool Hears(Vector2 screenPoint);    // a tap there: no window takes it, nor draws anything there
  static bool IsScene(const Node* touched);  // what takes its touches, or a sign in it; no window
  static float Wheel();                      // its notches since the last frame, unless a window has them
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
