#pragma once
#include "client/core/lua_behaviour.hpp"

ENUM(SoundEffectType, ButtonClick, ButtonPressDown, ButtonPressUp, WindowOpen);

// Plays a sound for its button, or when its window opens: <SoundEffect soundID="2001" type="WindowOpen"/>.
class SoundEffect : public LuaBehaviour {
 public:
  std::uint32_t soundID = 2000;
  SoundEffectType type = SoundEffectType::ButtonClick;
  bool playSound = true;

  void OnEnable() override;
  void OnClick() override;
  void OnPress(bool down) override;

 private:
  void PlayIfTypeIs(SoundEffectType what) const;
};
