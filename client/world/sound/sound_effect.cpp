#include "client/world/sound/sound_effect.hpp"

#include "client/world/sound/sound_controller.hpp"

CLASS(SoundEffect, LuaBehaviour);
FIELDS(SoundEffect, soundID, type, playSound);

void SoundEffect::PlayFor(SoundEffectType what) const {
  if (playSound && type == what && SoundController::Instance)
    SoundController::Instance->PlaySoundEffect(soundID);
}

void SoundEffect::OnEnable() { PlayFor(SoundEffectType::WindowOpen); }
void SoundEffect::OnClick() { PlayFor(SoundEffectType::ButtonClick); }
void SoundEffect::OnPress(bool down) {
  PlayFor(down ? SoundEffectType::ButtonPressDown : SoundEffectType::ButtonPressUp);
}
