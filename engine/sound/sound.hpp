#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/sound/audio_clip.hpp"
#include "engine/sound/audio_mixer.hpp"

// The sound output. Without a sound card, and in tests, each frame of the world renders its own length of
// sound, so that positions still advance and songs end.
class Sound {
 public:
  static constexpr int kRate = 44100;

  static bool Open();  // opens the sound card; false without one
  static void Close();
  static void Pause(bool on);

  static double Clock();  // seconds of sound heard so far
  // Renders the next frames and returns them as interleaved stereo.
  static std::vector<float> Render(int frames);
  static std::vector<float> RenderSeconds(double seconds) {
    return Render(static_cast<int>(seconds * kRate + 0.5));
  }

  // Adds a function to call before each block, on the rendering thread, such as a simulated microphone's.
  static void CallBeforeEachBlock(void (*step)(int frames));
};

// Playback settings; may change during playback.
struct Playback {
  bool loop = false;
  float left = 1, right = 1;
  float highPass = 0, resonance = 1;  // `highPass` in hertz; 0 is off
  std::shared_ptr<const MixerGroup> group;
};

// A playing sound, which needs no object in the world. Main thread only.
class Voice {
 public:
  Voice();
  ~Voice();  // stops the sound
  Voice(Voice&&) noexcept;
  Voice& operator=(Voice&&) noexcept;

  void Play(std::shared_ptr<AudioClip> clip, int frame, const Playback& how);
  void Set(const Playback& how);
  void Stop();
  bool IsPlaying() const;
  bool HasEnded() const;    // reached the end of its clip
  double Position() const;  // frame of the clip being heard; kept after a stop

  struct State;

 private:
  std::shared_ptr<State> state;
};
