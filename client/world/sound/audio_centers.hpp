#pragma once
#include "engine/base/object.hpp"

// Low-latency pools of short sounds. Each sound has an id; 0 if it could not be loaded.
class AudioCenterHelper : public Object {
 public:
  static int loadAssetSound(std::string soundName);  // from the installed package
  static int loadSound(std::string soundName);       // from a file
  static void playSound(int soundId, float volume);
  static void unloadSound(int soundId);
};

class AndroidAudioCenter : public Object {
 public:
  static int LoadAssetSound(std::string soundName);
  static int LoadSound(std::string soundName);
  static void PlaySound(int soundId, float volume);
  static void UnloadSound(int soundId);
};
