/*
 * Turns MH_Sing events into settings of the audio mixer. One class picks the mixer group of a
 * song's source; the other writes the parameters for a voice's effects, reverb and pitch. These
 * parameters belong to the mixer that MusicManager hands out, not to a source, so the latest event
 * replaces what an earlier one set. Reverb and pitch arrive as numbers and are looked up in config
 * tables.
 */
#include "client/world/sound/singing_mixers.hpp"

#include "client/config/data_manager.hpp"
#include "client/model/songs/music_manager.hpp"

CLASS(SingBgSetMixer, LuaBehaviour);
CLASS(SingVoiceSetMixer, LuaBehaviour);

static std::shared_ptr<const MixerGroup> Group(const char* name) {
  auto mixer = MusicManager::Mixer();
  return mixer ? mixer->FindGroup(name) : nullptr;
}

// Without a mixer the value is lost, so it has to be raised again once there is one.
static void Set(const char* parameter, float value) {
  if (auto mixer = MusicManager::Mixer()) mixer->SetFloat(parameter, value);
}

void SingBgSetMixer::Wake() {
  LuaBehaviour::Wake();
  // Fetched before Listen, since the handler uses the source without testing it.
  mAudioSource = node->Get<AudioSource>();
  Listen(MH_Sing, MA_SetBgSurround, {this, &SingBgSetMixer::OnSetBgSurround});
}

void SingBgSetMixer::OnSetBgSurround(Args args) {
  SCRIPTED(SingBgSetMixer, OnSetBgSurround, args);
  mAudioSource->group = Group(args.Get<bool>(0) ? "inst_mix" : "inst_bye");
}

void SingVoiceSetMixer::Wake() {
  LuaBehaviour::Wake();
  node->Need<AudioSource>()->group = Group("voc_pitch");
  Listen(MH_Sing, MA_SetVoiceSfx, {this, &SingVoiceSetMixer::OnSetVoiceSfx});
  Listen(MH_Sing, MA_SetVoiceReverb, {this, &SingVoiceSetMixer::OnSetVoiceReverb});
  Listen(MH_Sing, MA_SetVoiceReverbNum, {this, &SingVoiceSetMixer::OnSetVoiceReverbNum});
  Listen(MH_Sing, MA_SetVoiceChangePitch, {this, &SingVoiceSetMixer::OnSetVoiceChangePitch});
}

void SingVoiceSetMixer::OnSetVoiceSfx(Args args) {
  SCRIPTED(SingVoiceSetMixer, OnSetVoiceSfx, args);
  bool on = args.Get<bool>(0);
  // The two parameters trade places: on gives 0 and -80, off gives -80 and 0. Change them only as
  // a pair.
  Set("voice_sfx_send", on ? 0 : -80);
  Set("voice_sfx_volume", on ? -80 : 0);
}

void SingVoiceSetMixer::OnSetVoiceReverb(Args args) {
  SCRIPTED(SingVoiceSetMixer, OnSetVoiceReverb, args);
  int id = args.Get<int>(0);
  auto& rooms = DataManager::Instance()._reverbDatas;
  // Tested before the first write, so an unknown number leaves the former room whole. A known one
  // replaces every value below, and nothing of two rooms is mixed.
  if (!rooms->ContainsKey(id)) return LogError("Error reverb id : " + std::to_string(id));
  auto room = rooms->GetUnit(id);
  Set("reverb_dry_level", room->dry_level);
  Set("reverb_room", room->room);
  Set("reverb_room_HF", room->room_HF);
  Set("reverb_decay_time", room->decay_time);
  Set("reverb_decay_HFradio", room->decay_HFradio);
  Set("reverb_reflections", room->reflections);
  Set("reverb_reflections_delay", room->reflections_delay);
  Set("reverb_reverb", room->reverb);
  Set("reverb_reverb_delay", room->reverb_delay);
  Set("reverb_diffusion", room->diffusion);
  Set("reverb_density", room->density);
  Set("reverb_HF_reference", room->HF_reference);
  Set("reverb_room_LF", room->room_LF);
  Set("reverb_LF_reference", room->LF_reference);
}

void SingVoiceSetMixer::OnSetVoiceReverbNum(Args args) {
  SCRIPTED(SingVoiceSetMixer, OnSetVoiceReverbNum, args);
  auto range = DataManager::Instance()._videoSoundSets->GetUnit("reverb_num");
  // The reverse of SingMix::NormalizedDefault: in a range of 0 to 10, a share of 0.8 becomes 8. A
  // share of 0 gives the lower end of the range, which need not be 0.
  float amount = Lerp(range->mini_val, range->max_val, args.Get<float>(0));
  Set("voice_reverbNum_1", amount);
  Set("voice_reverbNum_2", amount);
}

void SingVoiceSetMixer::OnSetVoiceChangePitch(Args args) {
  SCRIPTED(SingVoiceSetMixer, OnSetVoiceChangePitch, args);
  int id = args.Get<int>(0);
  auto& voices = DataManager::Instance()._pitchDatas;
  // An unknown number is skipped without a message, and the former pitch stays.
  if (!voices->ContainsKey(id)) return;
  auto voice = voices->GetUnit(id);
  Set("pitch_pitch", voice->pitch);
  Set("pitch_FFT_size", voice->FFT_size);
  Set("pitch_overlap", voice->overlap);
  Set("pitch_max_channels", voice->max_channels);
}
