#pragma once
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "engine/assets/assets.hpp"

class SoundReader;

// A sound: a file of the game, one of the player's, an address, or samples that the game writes itself, also
// while they play. Short files are decoded at once, long ones measured in the background. A frame is one
// sample for each channel.
class AudioClip : public Asset {
 public:
  enum class State { Loading, Loaded, Failed };

  // Silence, to be written.
  static std::shared_ptr<AudioClip> Create(std::string name, int frames, int channels, int rate);
  // MP3, AAC, Ogg, FLAC or WAV. Anything else throws an error.
  static std::shared_ptr<AudioClip> FromBytes(std::string name, std::string bytes);
  // "http://...", "https://..." or "file:///...": whatever goes wrong is told by the state.
  static std::shared_ptr<AudioClip> FromAddress(std::string address);

  State GetState() const;
  bool IsLoaded() const { return GetState() == State::Loaded; }
  bool LoadNow();  // waits for the rest; false when there is none to be had

  // Known as soon as the file's beginning is; the exact length once all is loaded.
  int Frames() const;
  int Channels() const;
  int Rate() const;
  float Length() const;  // seconds

  // Interleaved samples from -1 to 1. False when the clip has not that many frames or is not loaded.
  bool Read(int frame, std::vector<float>& samples) const;
  bool Write(int frame, const std::vector<float>& samples);

  // For whoever plays it, on any thread: copies what is there already, and gives the number of frames.
  int Copy(int frame, int count, float* samples) const;

 private:
  AudioClip() = default;
  void Open(const std::shared_ptr<AudioClip>& self, std::string bytes, bool here);
  void Finish(State state);
  void CopyLocked(int frame, int count, float* samples) const;

  mutable std::mutex mutex;
  std::condition_variable finished;
  State state = State::Loading;
  int frames = 0, channels = 1, rate = 44100;
  // One of them holds the samples:
  std::vector<std::int16_t> decoded;    // short files have no more, and it halves the memory
  std::shared_ptr<SoundReader> packed;  // long ones are decoded as they play
  std::vector<float> written;
};
