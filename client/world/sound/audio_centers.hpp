#pragma once
#include "engine/base/object.hpp"

// Pools of short sounds that come at once. Each sound is known by a number; 0 means that it cannot be had.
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
