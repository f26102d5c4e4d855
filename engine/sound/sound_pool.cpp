/*
 * Keeps each loaded sound as a deferred future under a rising id, so that it is decoded once, on
 * whichever thread first asks for it. With a sound card, an added clip is also queued for a
 * background decoder, which runs it ahead of time; Play takes the result, and decodes or waits
 * itself if it is not ready. A failed load gives id 0, while damage found only in decoding gives a
 * null clip, which Play skips.
 */
#include "engine/sound/sound_pool.hpp"

#include "engine/base/background.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/codecs.hpp"
#include "engine/sound/sound_card.hpp"

// Decodes waiting sounds on one background thread, which ends when none are left. The pool's end drops the
// rest, so that the program exits without waiting and frees nothing in use.
class SoundPool::Decoder : public std::enable_shared_from_this<Decoder> {
 public:
  // `running` changes only under the mutex: Next clears it in the same step that finds the queue
  // empty, so a clip added later starts a new background job and is not left waiting.
  void Add(Clip clip) {
    std::scoped_lock lock(mutex);
    waiting.push(std::move(clip));
    if (std::exchange(running, true)) return;
    RunInBackground([weak = weak_from_this()] {
      auto next = [&] {
        auto self = weak.lock();
        return self ? self->Next() : std::nullopt;
      };
      while (auto clip = next()) clip->wait();
    });
  }

 private:
  std::optional<Clip> Next() {
    std::scoped_lock lock(mutex);
    running = !waiting.empty();
    if (!running) return std::nullopt;
    Clip next = std::move(waiting.front());
    waiting.pop();
    return next;
  }
  std::mutex mutex;
  std::queue<Clip> waiting;
  bool running = false;
};

int SoundPool::AddClip(std::function<std::shared_ptr<AudioClip>()> load) {
  Clip clip = std::async(std::launch::deferred, [load = std::move(load)] {
    std::shared_ptr<AudioClip> loaded;
    RunGuarded("the sound pool", [&] { loaded = load(); });
    return loaded && loaded->LoadNow() ? loaded : nullptr;
  });
  if (HasSoundCard()) {  // decode ahead only if it is audible
    if (!decoder) decoder = std::make_shared<Decoder>();
    decoder->Add(clip);
  }
  clips[++last] = std::move(clip);
  return last;
}

int SoundPool::LoadAsset(const std::string& path) {
  int id = 0;
  RunGuarded("the sound pool", [&] {
    if (auto clip = Assets::Load<AudioClip>(path)) id = AddClip([clip] { return clip; });
  });
  return id;
}

int SoundPool::LoadFile(const std::string& path) {
  return Files::Exists(path) ? Load(path, Files::Read(path).value_or("")) : 0;
}

int SoundPool::Load(const std::string& name, std::string bytes) {
  int id = 0;
  if (bytes.empty()) return id;
  RunGuarded("the sound pool", [&] {
    SoundReader{bytes};  // throws for other data, so that the caller can try another file
    id = AddClip(
        [name, bytes = std::move(bytes)]() mutable { return AudioClip::FromBytes(name, std::move(bytes)); });
  });
  return id;
}

void SoundPool::Play(int id, float volume) {
  auto clip = clips.find(id);
  if (clip == clips.end() || !clip->second.get()) return;
  // Ended voices go first, or they would count against `streams` and a sound still heard would be
  // stopped for them.
  std::erase_if(playing, [](const Voice& voice) { return !voice.IsPlaying(); });
  if (playing.size() >= static_cast<std::size_t>(streams)) playing.erase(playing.begin());
  volume = Clamp01(volume);
  Playback how;
  how.left = how.right = volume;
  playing.emplace_back().Play(clip->second.get(), 0, how);
}

// A clip still in the decoder's queue is decoded all the same, since the queue holds its own copy
// of the future.
void SoundPool::Unload(int id) { clips.erase(id); }
