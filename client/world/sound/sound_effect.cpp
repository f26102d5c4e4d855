/*
 * Forwards window, click and press events to SoundController::PlaySoundEffect when the configured
 * type matches the event; with playSound off or no SoundController instance, the event makes no
 * sound here.
 */
#include "client/world/sound/sound_effect.hpp"

#include "client/world/sound/sound_controller.hpp"

CLASS(SoundEffect, LuaBehaviour);
FIELDS(SoundEffect, soundID, type, playSound);

void SoundEffect::PlayIfTypeIs(SoundEffectType what) const {
  if (playSound && type == what && SoundController::Instance)
    SoundController::Instance->PlaySoundEffect(soundID);
}

void SoundEffect::OnEnable() { PlayIfTypeIs(SoundEffectType::WindowOpen); }
void SoundEffect::OnClick() { PlayIfTypeIs(SoundEffectType::ButtonClick); }
void SoundEffect::OnPress(bool down) {
  PlayIfTypeIs(down ? SoundEffectType::ButtonPressDown : SoundEffectType::ButtonPressUp);
}
