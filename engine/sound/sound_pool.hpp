#pragma once
#include <future>
#include <map>
#include <string>
#include <vector>

#include "engine/sound/sound.hpp"

// Short sounds that must come at once: they are kept decoded, and at most so many play side by side; one more
// ends the oldest. They are decoded in the background; one that is played before its turn is decoded then.
class SoundPool {
 public:
  explicit SoundPool(int streams) : streams(streams) {}

  int LoadAsset(const std::string& path);  // an id, or 0 when it cannot be had
  int LoadFile(const std::string& path);
  int Load(const std::string& name, std::string bytes);
  void Play(int id, float volume);
  void Unload(int id);

 private:
  using Clip = std::shared_future<std::shared_ptr<AudioClip>>;  // none when it turns out to be damaged
  class Decoder;
  int Keep(std::function<std::shared_ptr<AudioClip>()> load);
  std::shared_ptr<Decoder> decoder;
  int streams, last = 0;
  std::map<int, Clip> clips;
  std::vector<Voice> playing;  // the oldest first
};
