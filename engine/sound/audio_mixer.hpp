#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/assets.hpp"

// Parameters that the game sets by name. Each keeps its value until it is set again.
//
// - voice_sfx_send, voice_sfx_volume: decibels of the wet and the dry voice;
// - reverb_*: hundredths of a decibel, seconds, hertz, a ratio, and percent for diffusion and density;
// - voice_reverbNum_1, voice_reverbNum_2: decibels of early reflections and late reverb, -80 is off;
// - pitch_pitch: a factor, 2 is an octave up;
// - pitch_FFT_size, pitch_overlap: windows of the pitch shifter. pitch_max_channels is ignored.
struct MixerParameters {
  enum Name {
    VoiceSend,
    VoiceVolume,
    DryLevel,
    Room,
    RoomHF,
    DecayTime,
    DecayHFRatio,
    Reflections,
    ReflectionsDelay,
    Reverb,
    ReverbDelay,
    Diffusion,
    Density,
    HFReference,
    RoomLF,
    LFReference,
    Echoes,
    Tail,
    Pitch,
    WindowSize,
    Overlap,
    MostChannels,
    kCount
  };
  static constexpr std::array<std::string_view, kCount> kNames = {
      "voice_sfx_send",       "voice_sfx_volume",    "reverb_dry_level",
      "reverb_room",          "reverb_room_HF",      "reverb_decay_time",
      "reverb_decay_HFradio", "reverb_reflections",  "reverb_reflections_delay",
      "reverb_reverb",        "reverb_reverb_delay", "reverb_diffusion",
      "reverb_density",       "reverb_HF_reference", "reverb_room_LF",
      "reverb_LF_reference",  "voice_reverbNum_1",   "voice_reverbNum_2",
      "pitch_pitch",          "pitch_FFT_size",      "pitch_overlap",
      "pitch_max_channels"};
  std::array<std::atomic<float>, kCount> values{};
  std::atomic<int> changes = 0;
  float operator[](Name name) const { return values[name]; }
};

// The effects on all sounds of a group.
struct MixerGroup {
  std::string name;
  float width = 1;       // stereo width: more than 1 spreads the sound
  bool isVoice = false;  // goes through the pitch shifter and the reverb
  std::shared_ptr<const MixerParameters> parameters;
};

// Its file has a line for each group and parameter: "group inst_mix width 1.5", "parameter pitch_pitch 1".
class AudioMixer : public Asset {
 public:
  explicit AudioMixer(std::string_view text);

  std::shared_ptr<const MixerGroup> FindGroup(std::string_view name) const;  // by part of its name, or null
  bool SetFloat(std::string_view parameter, float value);                    // false for an unknown name
  float GetFloat(std::string_view parameter) const;                          // 0 for an unknown name

 private:
  std::shared_ptr<MixerParameters> parameters = std::make_shared<MixerParameters>();
  std::vector<std::shared_ptr<const MixerGroup>> groups;
};
