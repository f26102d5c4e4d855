/*
 * Offers scripts two separate sets of static calls for short sounds, each with a sound pool of its
 * own. Loading returns an id, which playing and unloading then take. The pools share nothing, so a
 * sound must be loaded, played and unloaded through the same class.
 */
#include "client/world/sound/audio_centers.hpp"

#include "client/resources/packaged_files.hpp"
#include "engine/sound/sound_pool.hpp"

CLASS(AudioCenterHelper, Object);
CLASS(AndroidAudioCenter, Object);

namespace {

SoundPool& SmallPool() {
  // Built at the first call and kept until the program ends, so that a sound loaded by one call is
  // there for the next.
  static SoundPool pool(5);
  return pool;
}
SoundPool& LargePool() {
  static SoundPool pool(10);
  return pool;
}

int LoadPackagedSound(SoundPool& pool, const std::string& name) {
  // A name that is not in the package gives a null file and so the id 0, without touching the
  // pool.
  auto file = StreamingAssetLoad::ExistsFile(name) ? StreamingAssetLoad::GetFile(name) : nullptr;
  return file ? pool.Load(name, file->ReadAll()) : 0;
}

}  // namespace

int AudioCenterHelper::loadAssetSound(std::string soundName) {
  SCRIPTED_STATIC(AudioCenterHelper, loadAssetSound, soundName);
  return LoadPackagedSound(SmallPool(), soundName);
}
int AudioCenterHelper::loadSound(std::string soundName) {
  SCRIPTED_STATIC(AudioCenterHelper, loadSound, soundName);
  return SmallPool().LoadFile(soundName);
}
void AudioCenterHelper::playSound(int soundId, float volume) {
  SCRIPTED_STATIC(AudioCenterHelper, playSound, soundId, volume);
  SmallPool().Play(soundId, volume);
}
void AudioCenterHelper::unloadSound(int soundId) {
  SCRIPTED_STATIC(AudioCenterHelper, unloadSound, soundId);
  SmallPool().Unload(soundId);
}

int AndroidAudioCenter::LoadAssetSound(std::string soundName) {
  SCRIPTED_STATIC(AndroidAudioCenter, LoadAssetSound, soundName);
  return LoadPackagedSound(LargePool(), soundName);
}
int AndroidAudioCenter::LoadSound(std::string soundName) {
  SCRIPTED_STATIC(AndroidAudioCenter, LoadSound, soundName);
  return LargePool().LoadFile(soundName);
}
void AndroidAudioCenter::PlaySound(int soundId, float volume) {
  SCRIPTED_STATIC(AndroidAudioCenter, PlaySound, soundId, volume);
  LargePool().Play(soundId, volume);
}
void AndroidAudioCenter::UnloadSound(int soundId) {
  SCRIPTED_STATIC(AndroidAudioCenter, UnloadSound, soundId);
  LargePool().Unload(soundId);
}
