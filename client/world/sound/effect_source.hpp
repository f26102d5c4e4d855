#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/sound/audio_source.hpp"

// Plays short sounds at the same time. Creates sources on demand, `_minsize` at a time, and reuses them.
class EffectSource : public LuaBehaviour {
 public:
  int _minsize = 20;

  void Play(std::shared_ptr<AudioClip> clip);
  void Stop(std::shared_ptr<AudioClip> clip);  // stops `clip` on all sources
  float getLastEffectTime();                   // seconds until the last sound ends
  void addSound();
  AudioSource* getAudioSource();  // returns an idle source, marked as busy

  // Settings of all sources.
  bool Loop() const { return _loop; }
  void SetLoop(bool value);
  bool Mute() const { return _mute; }
  void SetMute(bool value);
  float Volume() const { return _volume; }
  void SetVolume(float value);

  void Wake() override;

 private:
  void waiteAudioEnd(Ref<AudioSource> source);
  void Apply(AudioSource& source) const;
  void ApplyToAllSources();
  std::vector<Ref<AudioSource>> _busylist, _freelist;
  bool _loop = false, _mute = false;
  float _volume = 1;
};
