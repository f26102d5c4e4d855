#pragma once
#include "client/core/client_msg_dispatcher.hpp"

namespace Qm {
struct KTVGameRecord;
struct PacketSongInfo;
}  // namespace Qm

// The mix of a voice and its song. A singer's mix is saved in the settings and sent to the listeners;
// applying it raises events for the mixers (client/world/sound/singing_mixers.hpp).
struct SingMix {
  static constexpr int kReverbs = 4, kVoiceChanges = 3;  // numbers of choices, including 0 for none
  static constexpr const char *kReverbKey = "SingReverb", *kSongKey = "SingBgVolume",
                              *kVoiceKey = "SingMicVolume", *kSurroundKey = "SingBgMixer";

  float voice = 1, song = 1;  // volumes, 0 to 1
  bool surround = false;
  int reverb = 0;

  static SingMix Defaults();  // the table's defaults
  static SingMix Stored();    // settings, else the defaults
  static SingMix FromSongInfo(const Qm::PacketSongInfo& heard);
  SingMix ScaledForListener() const;  // scaled by the listener's song volume
  void Store() const;
  void Apply() const;
  void Send() const;

  static void WriteDefaults(Qm::KTVGameRecord& record);
  static void ApplyRecorded(const Qm::KTVGameRecord& record);
  static void ApplyRecordedVolumes(const Qm::KTVGameRecord& record);
  static void ApplyReverb(int type, float amount);
  static void Raise(MsgAction action, Value value);  // raises one event of the mixers
  static void SetSongVolume(float volume);
  static void Reset();  // after a song: restores the own volumes, without surround

  // The default of a row of the table VideoSoundSet, as is and as a share of its range.
  static float Default(const char* row);
  static float NormalizedDefault(const char* row);
};
