#pragma once
#include "client/core/lua_behaviour.hpp"

// Owns one visual effect, loaded by its id below the component's own object, and shows it for a while, later,
// or until it is hidden. Of several wishes the newest holds.
class EffectTarget : public LuaBehaviour {
 public:
  int m_EffectId = 0;  // below 1: none
  Vector3 m_AdjustPos{0};
  bool m_AwakeShow = true;

  void ShowEffect(float time);                    // from its beginning; without end when time is 0
  void ShowEffectDelay(float delay, float time);  // hidden until then
  void ShowEffectNoParam();
  void HideEffect();
  void setEffectId(int effectId);
  Maybe<Node> effect() const { return _effect.get(); }

  void Wake() override;

 private:
  void LoadEffect();
  Ref<Node> _effect;
  float _time = 0;
};
