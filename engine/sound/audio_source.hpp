#pragma once
#include "engine/objects/component.hpp"
#include "engine/sound/audio_clip.hpp"
#include "engine/sound/audio_mixer.hpp"
#include "engine/sound/sound.hpp"

// Plays a clip; an object may have several. Its fields may change at any time, and are heard with the next
// frame:
//
//   <AudioSource clip="MusicBg/101.mp3" loop="true" volume="0.6" playWhenShown="true"/>
class AudioSource : public Component {
 public:
  std::shared_ptr<AudioClip> clip;  // another one ends what plays
  float volume = 1;                 // 0 to 1
  bool loop = false, mute = false, playWhenShown = false;
  float range = 0;                          // as far as it is heard from the listener; 0: everywhere alike
  float highPass = 0, resonance = 1;        // hertz: what is deeper is taken away; 0: nothing
  std::shared_ptr<const MixerGroup> group;  // its way out

  void Play();  // from where it was paused or set to; from the beginning when it plays or had come to the end
  void Pause();            // stays where it is
  void Stop();             // goes back to the beginning
  bool IsPlaying() const;  // false at the end, and while it is paused

  // Where it is, to the sample. Setting it works while it plays too.
  double Time() const;  // seconds
  void SetTime(double seconds);
  int Frame() const;
  void SetFrame(int frame);

  void OnEnable() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnPause(bool paused) override { Sound::Pause(paused); }

 private:
  Playback How() const;
  std::shared_ptr<AudioClip> current;  // that the place belongs to
  int frame = 0;                       // when it does not play
  Voice voice;
};

// The ears. Only sources with a range ask for them; of several that are on, the latest counts.
class AudioListener : public Component {
 public:
  static Maybe<AudioListener> Current();
  void OnEnable() override;
  void OnDisable() override;
};
