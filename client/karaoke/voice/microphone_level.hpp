#pragma once
#include <optional>

// Microphones differ in loudness far more than singers do, and a lane is a loudness. So the level of this one
// is learned from what is sung on the notes, and kept for the next song.
class MicrophoneLevel {
 public:
  MicrophoneLevel();
  // A reading as the chart's lanes have it. `wanted` is what its note asks for; between notes nothing is
  // learned.
  float Scaled(float reading, std::optional<float> wanted);
  void Keep() const;

 private:
  float wantedSum = 0, readSum = 0;  // over the latest notes
  bool hasLearned = false;
  float Gain() const;
};
