#pragma once
#include "engine/objects/component.hpp"
#include "engine/sound/audio_clip.hpp"
#include "engine/sound/audio_mixer.hpp"
#include "engine/sound/sound.hpp"

// Plays a clip. An object may have several. In a template:
//
//   <AudioSource clip="MusicBg/101.mp3" loop="true" volume="0.6" playOnStart="true"/>
class AudioSource : public Component {
 public:
  void Play();  // from where it was stopped, paused or set to; from the beginning when it had come to the end
  void Pause();
  void Stop();                                          // back to the beginning
  bool IsPlaying() const { return voice.IsPlaying(); }  // false at the end, and while it is paused

  const std::shared_ptr<AudioClip>& GetClip() const { return clip; }
  void SetClip(std::shared_ptr<AudioClip> clip);  // stops the former one
  bool GetLoop() const { return loop; }
  void SetLoop(bool on);
  bool GetMute() const { return mute; }
  void SetMute(bool on);
  float GetVolume() const { return volume; }
  void SetVolume(float value);  // 0 to 1

  // Where it is, to the sample.
  double GetTime() const;  // seconds
  void SetTime(double seconds);
  int GetFrame() const;
  void SetFrame(int frame);

  void SetGroup(std::shared_ptr<const MixerGroup> group);
  void SetHighPass(float hertz, float resonance);  // takes away what is deeper; 0 hertz: nothing

  void Wake() override;
  void Start() override;
  void LateUpdate() override;
  void OnDisable() override;

 private:
  friend struct AudioSourceFields;
  void Apply();

  std::shared_ptr<AudioClip> clip;
  std::shared_ptr<const MixerGroup> group;
  bool loop = false, mute = false, playOnStart = false;
  float volume = 1;
  float range = 0;  // how far it can be heard from the listener; 0: everywhere alike
  float highPass = 0, highPassResonance = 1;
  float left = 1, right = 1;
  Voice voice;
};

// The ears. Only sources with a range ask for them; of several that are switched on, the latest counts.
class AudioListener : public Component {
 public:
  static AudioListener* Current();
  void OnEnable() override;
  void OnDisable() override;
};
