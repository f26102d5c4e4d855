#pragma once
#include "client/core/lua_behaviour.hpp"

// Owns one visual effect, loaded by id below the component's node. Shows it for some time, after a delay, or
// until it is hidden; the latest call wins.
class EffectTarget : public LuaBehaviour {
 public:
  int m_EffectId = 0;  // below 1: none
  Vector3 m_AdjustPos{0};
  bool m_AwakeShow = true;

  void ShowEffect(float time);                    // from the start; forever if `time` is 0
  void ShowEffectDelay(float delay, float time);  // hidden for `delay` seconds, then shown for `time`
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
