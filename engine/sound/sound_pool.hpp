#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/sound/sound.hpp"

// Short sounds that must come at once: they are kept decoded, and at most so many play side by side; one more
// ends the oldest.
class SoundPool {
 public:
  explicit SoundPool(int streams) : streams(streams) {}

  int LoadAsset(const std::string& path);  // an id, or 0 when it cannot be had
  int LoadFile(const std::string& path);
  int Load(const std::string& name, std::string bytes);
  void Play(int id, float volume);
  void Unload(int id);

 private:
  int Keep(std::shared_ptr<AudioClip> clip);
  int streams, last = 0;
  std::map<int, std::shared_ptr<AudioClip>> clips;
  std::vector<Voice> playing;  // the oldest first
};
