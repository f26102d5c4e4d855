#pragma once
#include "engine/objects/component.hpp"
#include "engine/sound/audio_clip.hpp"
#include "engine/sound/audio_mixer.hpp"
#include "engine/sound/sound.hpp"

// Plays a clip; an object may have several sources. Fields may change at any time and apply within a frame:
//
//   <AudioSource clip="MusicBg/101.mp3" loop="true" volume="0.6" playWhenShown="true"/>
class AudioSource : public Component {
 public:
  std::shared_ptr<AudioClip> clip;  // changing it stops playback
  float volume = 1;                 // 0 to 1
  bool loop = false, mute = false, playWhenShown = false;
  float range = 0;                    // audible distance from the listener; 0: the same everywhere
  float highPass = 0, resonance = 1;  // cutoff in hertz; 0 is off
  std::shared_ptr<const MixerGroup> group;

  void Play();             // resumes where it was paused or set; restarts when playing or at the end
  void Pause();            // keeps the position
  void Stop();             // rewinds to the beginning
  bool IsPlaying() const;  // false at the end and while paused

  // Playback position, exact to the sample. May be set while playing.
  double Time() const;  // seconds
  void SetTime(double seconds);
  int Frame() const;
  void SetFrame(int frame);

  void OnEnable() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnPause(bool paused) override { Sound::Pause(paused); }

 private:
  Playback CurrentPlayback() const;
  std::shared_ptr<AudioClip> current;  // clip that `frame` refers to
  int frame = 0;                       // position while not playing
  Voice voice;
};

// The position from which sources with a range are heard. Of several, the one enabled last counts.
class AudioListener : public Component {
 public:
  static Maybe<AudioListener> Current();
  void OnEnable() override;
  void OnDisable() override;
};
