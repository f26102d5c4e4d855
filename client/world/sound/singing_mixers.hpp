#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"
#include "engine/sound/audio_source.hpp"

// Beside a song's source: the song surrounds the player, or it does not.
class SingBgSetMixer : public LuaBehaviour, public Ears {
 public:
  void Wake() override;
  void OnSetBgSurround(Args args);

 private:
  Ref<AudioSource> mAudioSource;
};

// Beside the source of a singer's voice: room and pitch, as the singer or the listener chose them.
class SingVoiceSetMixer : public LuaBehaviour, public Ears {
 public:
  void Wake() override;
  void OnSetVoiceSfx(Args args);
  void OnSetVoiceReverb(Args args);
  void OnSetVoiceReverbNum(Args args);
  void OnSetVoiceChangePitch(Args args);
};
