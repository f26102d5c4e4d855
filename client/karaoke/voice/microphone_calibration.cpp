#include "client/karaoke/voice/microphone_calibration.hpp"

#include "engine/device/settings.hpp"

namespace {

constexpr const char* kKey = "MicrophoneGain";
constexpr float kSilence = 4;          // loudness of a quiet room
constexpr float kMostGain = 12;        // gains are 1/12 to 12; beyond, it is no voice
constexpr float kForgets = 1.0f / 90;  // decay per reading: averages some six seconds
constexpr float kUsual = 130;          // a typical reading; the saved gain weighs like 30
constexpr float kKeptReadings = 30;

}  // namespace

MicrophoneCalibration::MicrophoneCalibration() {
  if (!Settings::Has(kKey)) return;
  wantedSum = kKeptReadings * kUsual;
  readSum = wantedSum / std::clamp(Settings::GetFloat(kKey, 1), 1 / kMostGain, kMostGain);
}

float MicrophoneCalibration::Gain() const {
  return readSum > 0 ? std::clamp(wantedSum / readSum, 1 / kMostGain, kMostGain) : 1;
}

float MicrophoneCalibration::ScaleReading(float reading, std::optional<float> wanted) {
  if (wanted && reading > kSilence) {
    wantedSum += *wanted - wantedSum * kForgets;
    readSum += reading - readSum * kForgets;
    hasLearned = true;
  }
  return reading * Gain();
}

void MicrophoneCalibration::Save() const {
  if (hasLearned) Settings::SetFloat(kKey, Gain());
}
