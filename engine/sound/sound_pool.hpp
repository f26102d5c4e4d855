#pragma once
#include <future>
#include <map>
#include <string>
#include <vector>

#include "engine/sound/sound.hpp"

// Plays short sounds without delay: decodes them in the background, or when played before their turn. At most
// `streams` play at a time; one more stops the oldest.
class SoundPool {
 public:
  explicit SoundPool(int streams) : streams(streams) {}

  int LoadAsset(const std::string& path);  // returns an id, or 0 on failure
  int LoadFile(const std::string& path);
  int Load(const std::string& name, std::string bytes);
  void Play(int id, float volume);
  void Unload(int id);

 private:
  using Clip = std::shared_future<std::shared_ptr<AudioClip>>;  // null if damaged
  class Decoder;
  int AddClip(std::function<std::shared_ptr<AudioClip>()> load);
  std::shared_ptr<Decoder> decoder;
  int streams, last = 0;
  std::map<int, Clip> clips;
  std::vector<Voice> playing;  // oldest first
};
