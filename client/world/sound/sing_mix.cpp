/*
 * Carries a singing mix from the table's defaults, the settings, a packet or a recording to the
 * mixers. The song's volume is set directly on SoundController's sources; voice volume, surround,
 * reverb and voice effects go out as MH_Sing events. A singer's mix is stored and sent unscaled,
 * and the listener's music volume is applied to a copy. Volumes and reverb types from packets and
 * recordings are clamped before use.
 */
#include "client/world/sound/sing_mix.hpp"

#include "client/config/data_manager.hpp"
#include "client/model/records/recordings.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/settings.hpp"

RECORD(SingMix);
FIELDS(SingMix, voice, song, surround, reverb);
METHODS(SingMix, Reset);

namespace {

// Clamps values from other players and their files.
float Share(float value) { return value > 0 ? std::min(value, 1.0f) : 0; }
float SongVolumeSetting() { return Settings::GetFloat("MusicVolume", 1); }
// Lets 1 to 3 through; -1 and 4 both become 0, which is no reverb.
int Reverb(int type) { return type > 0 && type < SingMix::kReverbs ? type : 0; }

}  // namespace

void SingMix::Raise(MsgAction action, Value value) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Sing, action, {value});
}

float SingMix::Default(const char* row) {
  return DataManager::Instance()._videoSoundSets->GetUnit(row)->default_val;
}

float SingMix::NormalizedDefault(const char* row) {
  auto range = DataManager::Instance()._videoSoundSets->GetUnit(row);
  const float span = range->max_val - range->mini_val;
  // In a range of 0 to 10, a default of 8 gives 0.8. A range without extent gives 0 instead of a
  // division by zero.
  return span == 0 ? 0 : Share((range->default_val - range->mini_val) / span);
}

SingMix SingMix::Defaults() {
  return {NormalizedDefault("voice_volume"), NormalizedDefault("accompany_volume"),
          Default("surround_switch") == 1, static_cast<int>(Default("reverb_type"))};
}

SingMix SingMix::Stored() {
  const SingMix usual = Defaults();
  return {Settings::GetFloat(kVoiceKey, usual.voice), Settings::GetFloat(kSongKey, usual.song),
          Settings::GetInt(kSurroundKey, usual.surround) == 1,
          Reverb(Settings::GetInt(kReverbKey, usual.reverb))};
}

SingMix SingMix::FromSongInfo(const Qm::PacketSongInfo& heard) {
  return {Share(heard.voice_volume), Share(heard.accompany_volume), heard.arround_increase,
          Reverb(heard.sound_effect)};
}

SingMix SingMix::ScaledForListener() const {
  SingMix heard = *this;
  // A voice of 0.8 and a song of 0.5 become 0.4 and 0.25 at a music volume of 0.5. The result is
  // for playing only: storing it would scale it again at the next use.
  heard.voice *= SongVolumeSetting();
  heard.song *= SongVolumeSetting();
  return heard;
}

void SingMix::Store() const {
  // The keys must be those that Stored reads; surround is kept as 1 or 0.
  Settings::SetInt(kReverbKey, reverb);
  Settings::SetFloat(kSongKey, song);
  Settings::SetFloat(kVoiceKey, voice);
  Settings::SetInt(kSurroundKey, surround);
}

void SingMix::Apply() const {
  // A mix holds the type of reverb but no amount, so the table's default amount is used.
  ApplyReverb(reverb, NormalizedDefault("reverb_num"));
  SetSongVolume(song);
  Raise(MA_SetVolume, voice);
  Raise(MA_SetBgSurround, surround);
}

void SingMix::Send() const {
  Client::Send<Qm::CS_PacketSetSongReq>([&](auto& request) {
    request.song_info = std::make_shared<Qm::PacketSongInfo>();
    request.song_info->voice_volume = voice;
    request.song_info->accompany_volume = song;
    request.song_info->arround_increase = surround;
    request.song_info->sound_effect = reverb;
  });
}

void SingMix::WriteDefaults(Qm::KTVGameRecord& record) {
  const SingMix usual = Defaults();
  record.voice = usual.voice;
  record.accompany = usual.song;
  record.surround = usual.surround;
  record.reverb = usual.reverb;
  record.reverbNum = NormalizedDefault("reverb_num");
  record.embellish = Default("voice_sfx") == 1;
  record.voiceChange = static_cast<int>(Default("voice_change"));
}

void SingMix::ApplyRecorded(const Qm::KTVGameRecord& record) {
  ApplyRecordedVolumes(record);
  Raise(MA_SetBgSurround, record.surround);
  Raise(MA_SetVoiceSfx, record.embellish);
  ApplyReverb(Reverb(record.reverb), Share(record.reverbNum));
  // Passed on unclamped, as SingVoiceSetMixer ignores a number that its table lacks.
  Raise(MA_SetVoiceChangePitch, record.voiceChange);
}

void SingMix::ApplyRecordedVolumes(const Qm::KTVGameRecord& record) {
  const SingMix heard = SingMix{Share(record.voice), Share(record.accompany)}.ScaledForListener();
  Raise(MA_SetVolume, heard.voice);
  SetSongVolume(heard.song);
}

void SingMix::ApplyReverb(int type, float amount) {
  // Type 0 raises no event for the type: the last room stays set in the mixer, and the amount of 0
  // sent next turns it down.
  if (type != 0) Raise(MA_SetVoiceReverb, type);
  Raise(MA_SetVoiceReverbNum, type != 0 ? amount : 0.0f);
}

void SingMix::SetSongVolume(float volume) {
  // Without a SoundController the volume is dropped, not kept for later.
  if (auto& sound = SoundController::Instance)
    sound->MusicAudioOrigin()->volume = sound->MusicAudioAccompany()->volume = volume;
}

void SingMix::Reset() {
  // The song goes back to the general music volume, not to the stored mix's song volume. Reverb
  // and voice effects are left as they are.
  SetSongVolume(SongVolumeSetting());
  Raise(MA_SetVolume, Stored().voice);
  Raise(MA_SetBgSurround, false);
}
