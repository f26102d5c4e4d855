#include "engine/sound/sound_pool.hpp"

#include <fstream>

int SoundPool::Keep(std::shared_ptr<AudioClip> clip) {
  if (!clip || !clip->LoadNow()) return 0;
  clips[++last] = std::move(clip);
  return last;
}

int SoundPool::LoadAsset(const std::string& path) {
  int id = 0;
  Guarded("the sound pool", [&] { id = Keep(Assets::Load<AudioClip>(path)); });
  return id;
}

int SoundPool::LoadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return Load(path, std::string(std::istreambuf_iterator<char>(file), {}));
}

int SoundPool::Load(const std::string& name, std::string bytes) {
  int id = 0;
  if (!bytes.empty())
    Guarded("the sound pool", [&] { id = Keep(AudioClip::FromBytes(name, std::move(bytes))); });
  return id;
}

void SoundPool::Play(int id, float volume) {
  auto clip = clips.find(id);
  if (clip == clips.end()) return;
  std::erase_if(playing, [](const Voice& voice) { return !voice.IsPlaying(); });
  if (playing.size() >= static_cast<std::size_t>(streams)) playing.erase(playing.begin());
  volume = Clamp01(volume);
  Playback how;
  how.left = how.right = volume;
  playing.emplace_back().Play(clip->second, 0, how);
}

void SoundPool::Unload(int id) { clips.erase(id); }
