#pragma once
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "engine/assets/assets.hpp"

class SoundReader;

// A sound: a game asset, a local file, a URL, or samples that the game writes, even during playback. Short
// files are decoded at once, long ones are scanned in the background and decoded as they play. A frame is one
// sample per channel.
class AudioClip : public Asset {
 public:
  enum class State { Loading, Loaded, Failed };

  // A silent clip for Write.
  static std::shared_ptr<AudioClip> Create(std::string name, int frames, int channels, int rate);
  // MP3, AAC, Ogg, FLAC or WAV. Anything else throws an error.
  static std::shared_ptr<AudioClip> FromBytes(std::string name, std::string bytes);
  // "http://...", "https://..." or "file:///...". An error sets the state to Failed.
  static std::shared_ptr<AudioClip> FromAddress(std::string address);

  State GetState() const;
  bool IsLoaded() const { return GetState() == State::Loaded; }
  bool LoadNow();  // blocks until loaded; false when that failed

  // Known once the header is read. Frames and Length are estimates until loaded.
  int Frames() const;
  int Channels() const;
  int Rate() const;
  float Length() const;  // seconds

  // Interleaved samples from -1 to 1. False past the end, or when not loaded.
  bool Read(int frame, std::vector<float>& samples) const;
  bool Write(int frame, const std::vector<float>& samples);

  // Copies up to `count` frames for playback, and returns how many. Thread-safe.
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
  // One of these three members holds the samples:
  std::vector<std::int16_t> decoded;    // short files; 16 bits halve the memory
  std::shared_ptr<SoundReader> packed;  // long files, decoded as they play
  std::vector<float> written;
};
