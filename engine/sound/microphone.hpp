#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/sound/audio_clip.hpp"

// Records into a clip, in a loop or until it is full. An empty name means the first device, or the first that
// records.
class Microphone {
 public:
  static std::vector<std::string> Devices();

  static std::shared_ptr<AudioClip> Start(const std::string& device, bool loop, int seconds,
                                          int rate);  // null on failure
  static void Stop(const std::string& device = {});
  static bool IsRecording(const std::string& device = {});  // once samples arrive, until the clip is full
  static int Position(const std::string& device = {});      // write position in the clip, in samples

  // Asks for permission; the answer comes later, on the main thread. Without permission all samples are 0.
  static void AskPermission(std::function<void(bool allowed)> answer);

  // Replaces the device with a looping clip, in step with sound output. The setting "MicrophoneStandIn" names
  // a sound file for this; "refused" denies permission.
  static void StandIn(std::shared_ptr<AudioClip> heard, bool allowed = true);  // null: uses real devices
};
