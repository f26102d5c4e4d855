#pragma once
#include "client/core/client_msg_dispatcher.hpp"

namespace Qm {
struct KTVGameRecord;
struct PacketSongInfo;
}  // namespace Qm

// How a voice and its song sound together. A singer's mix is kept in the settings and sent to the listeners;
// applying one raises the events of the mixers (client/world/sound/singing_mixers.hpp).
struct SingMix {
  static constexpr int kReverbs = 4, kVoiceChanges = 3;  // 0 is none of either
  static constexpr const char *kReverbKey = "SingReverb", *kSongKey = "SingBgVolume",
                              *kVoiceKey = "SingMicVolume", *kSurroundKey = "SingBgMixer";

  float voice = 1, song = 1;  // volumes, 0 to 1
  bool surround = false;
  int reverb = 0;

  static SingMix Usual();   // the table's defaults
  static SingMix Stored();  // and these, for what the settings lack
  static SingMix Of(const Qm::PacketSongInfo& heard);
  SingMix Heard() const;  // by a listener, no louder than she has set songs
  void Store() const;
  void Apply() const;
  void Send() const;

  static void KeepUsual(Qm::KTVGameRecord& record);
  static void ApplyRecorded(const Qm::KTVGameRecord& record);
  static void ApplyRecordedVolumes(const Qm::KTVGameRecord& record);
  static void ApplyReverb(int type, float amount);
  static void Raise(MsgAction action, Value value);  // one event of the mixers
  static void SetSongVolume(float volume);
  static void Reset();  // other songs, and talk between them, sound as before

  // Of a row of the table VideoSoundSet: its default, and where that lies in its range.
  static float Default(const char* row);
  static float DefaultShare(const char* row);
};
