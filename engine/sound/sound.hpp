#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/sound/audio_clip.hpp"
#include "engine/sound/audio_mixer.hpp"

// The way out of all sound. Without a sound card, and in tests, each frame of the world moves the sound on by
// its own length, so that songs end and positions advance all the same.
class Sound {
 public:
  static constexpr int kRate = 44100;

  static bool Open();  // the sound card; false when there is none
  static void Close();
  static void Pause(bool on);

  static double Clock();  // seconds of sound so far, as they are heard
  // Moves the sound on by hand, and gives what would be heard: interleaved left and right.
  static std::vector<float> Render(int frames);
  static std::vector<float> RenderSeconds(double seconds) {
    return Render(static_cast<int>(seconds * kRate + 0.5));
  }

  // Whatever comes in time with the sound, such as a stand-in microphone: called before each block, on the
  // thread that makes the sound.
  static void WithEachBlock(void (*step)(int frames));
};

// How a sound is played; may change while it plays.
struct Playback {
  bool loop = false;
  float left = 1, right = 1;
  float highPass = 0, resonance = 1;  // hertz; 0 is off
  std::shared_ptr<const MixerGroup> group;
};

// One sound on its way out, without an object of the world. Main thread.
class Voice {
 public:
  Voice();
  ~Voice();  // ends it
  Voice(Voice&&) noexcept;
  Voice& operator=(Voice&&) noexcept;

  void Play(std::shared_ptr<AudioClip> clip, int frame, const Playback& how);
  void Set(const Playback& how);
  void Stop();
  bool IsPlaying() const;
  bool HasEnded() const;    // it came to the end of its clip
  double Position() const;  // in frames of the clip, as they are heard; stays when it stops

  struct State;

 private:
  std::shared_ptr<State> state;
};
