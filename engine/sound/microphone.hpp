#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/sound/audio_clip.hpp"

// Records into a clip that goes round, or ends when it is full. Without a name the first device is meant.
class Microphone {
 public:
  static std::vector<std::string> Devices();

  static std::shared_ptr<AudioClip> Start(const std::string& device, bool loop, int seconds,
                                          int rate);  // none: it failed
  static void Stop(const std::string& device = {});
  static bool IsRecording(const std::string& device = {});  // true when the first samples have come
  static int Position(
      const std::string& device = {});  // samples written since the start, going round with the clip

  // Asks the player; the answer comes later, on the main thread. Without the right to record all samples are
  // 0.
  static void Ask(std::function<void(bool allowed)> answer);

  // In place of a device: what it hears, over and over. It keeps time with the sound. The setting
  // "MicrophoneStandIn" does the same with a sound file, or with "refused".
  static void StandIn(std::shared_ptr<AudioClip> heard, bool allowed = true);  // none: devices again
};
