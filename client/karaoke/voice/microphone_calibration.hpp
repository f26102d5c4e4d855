#pragma once
#include <optional>

// Calibrates the microphone's level, since microphones differ in loudness far more than singers, and lanes
// depend on it. Learns from what is sung on notes; saved for the next song.
class MicrophoneCalibration {
 public:
  MicrophoneCalibration();
  // Scales a reading to the lanes. `wanted` is the loudness of the current note; without a note it learns
  // nothing.
  float ScaleReading(float reading, std::optional<float> wanted);
  void Save() const;

 private:
  float wantedSum = 0, readSum = 0;  // sums over the latest notes
  bool hasLearned = false;
  float Gain() const;
};
