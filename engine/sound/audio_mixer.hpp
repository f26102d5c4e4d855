#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/assets.hpp"

// What happens to the sounds of a group on their way out.
struct MixerGroup {
  std::string name;
  float gain = 1;
  float width = 1;       // of the stereo picture: more than 1 spreads it
  bool isVoice = false;  // goes through the pitch shifter and the reverb
};

// The groups, and parameters that the game sets by name. They stay as they are until they are set again.
//
//   voice_sfx_send, voice_sfx_volume     decibels: into the effects, and past them
//   reverb_dry_level, reverb_room, _room_HF, _room_LF, _reflections, _reverb        hundredths of a decibel
//   reverb_decay_time, _reflections_delay, _reverb_delay                            seconds
//   reverb_decay_HFradio (a ratio), _diffusion, _density (percent), _HF_reference, _LF_reference (hertz)
//   voice_reverbNum_1, voice_reverbNum_2 decibels: first echoes and reverb; -80 is none
//   pitch_pitch (a factor), pitch_FFT_size, pitch_overlap, pitch_max_channels
//
// The file has a line for each: `group inst_mix width 1.5`, `parameter pitch_pitch 1`.
class AudioMixer : public Asset {
 public:
  static std::shared_ptr<AudioMixer> Read(std::string_view text);

  std::shared_ptr<const MixerGroup> FindGroup(
      std::string_view name) const;                        // the first whose name holds it, or none
  bool SetFloat(std::string_view parameter, float value);  // false when nobody knows it
  float GetFloat(std::string_view parameter) const;

 private:
  std::vector<std::shared_ptr<const MixerGroup>> groups;
};
