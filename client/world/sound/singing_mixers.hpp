#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"
#include "engine/sound/audio_source.hpp"

// Beside a song's source: turns its surround effect on or off.
class SingBgSetMixer : public LuaBehaviour, public Ears {
 public:
  void Wake() override;
  void OnSetBgSurround(Args args);

 private:
  Ref<AudioSource> mAudioSource;
};

// Beside a singer's voice source: sets reverb and pitch, as chosen by singer or listener.
class SingVoiceSetMixer : public LuaBehaviour, public Ears {
 public:
  void Wake() override;
  void OnSetVoiceSfx(Args args);
  void OnSetVoiceReverb(Args args);
  void OnSetVoiceReverbNum(Args args);
  void OnSetVoiceChangePitch(Args args);
};
