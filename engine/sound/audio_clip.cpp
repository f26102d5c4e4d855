/*
 * Loads sound clips or creates silent ones, and hands out their samples as floats. A short file is
 * kept as decoded 16-bit samples, a long one as a packed reader that is asked for pieces, and a
 * created or changed clip as floats. Open takes the format from the header, then a second step,
 * run at once or in the background, finds the exact length. Finish sets the state and wakes those
 * who wait in LoadNow; samples can be copied or written only once it is Loaded.
 */
#include "engine/sound/audio_clip.hpp"

#include <algorithm>
#include <atomic>

#include "engine/base/background.hpp"
#include "engine/base/log.hpp"
#include "engine/http/http.hpp"
#include "engine/sound/codecs.hpp"
#include "engine/sound/settle.hpp"

static const bool reader = Assets::AddReader<AudioClip>(
    [](const std::string& path, std::string bytes) { return AudioClip::FromBytes(path, std::move(bytes)); });

static constexpr std::size_t kShort = 100'000;  // bytes that decode within a few milliseconds

static std::atomic<int> decoding = 0;

void WaitForSoundDecoding() {
  // The wait returns when the count differs from `now`, which need not mean zero, hence the loop.
  // Only jobs that Open itself starts are counted, not those of FromAddress.
  for (int now = decoding; now > 0; now = decoding) decoding.wait(now);
}

std::shared_ptr<AudioClip> AudioClip::Create(std::string name, int frames, int channels, int rate) {
  if (frames < 0 || channels < 1 || channels > 2 || rate < 1000)
    throw std::invalid_argument("no such sound clip: " + name);
  std::shared_ptr<AudioClip> clip(new AudioClip);
  clip->path = std::move(name);
  clip->frames = frames, clip->channels = channels, clip->rate = rate;
  // New elements are zero, which is silence. Channels are interleaved: 100 frames in stereo take
  // 200 samples.
  clip->written.resize(static_cast<std::size_t>(frames) * static_cast<std::size_t>(channels));
  clip->state = State::Loaded;
  return clip;
}

std::shared_ptr<AudioClip> AudioClip::FromBytes(std::string name, std::string bytes) {
  std::shared_ptr<AudioClip> clip(new AudioClip);
  clip->path = std::move(name);
  bool here = bytes.size() < kShort;
  // What Open throws goes to the caller, who then gets no clip. Errors of background decoding show
  // in the state instead.
  clip->Open(clip, std::move(bytes), here);
  return clip;
}

std::shared_ptr<AudioClip> AudioClip::FromAddress(std::string address) {
  std::shared_ptr<AudioClip> clip(new AudioClip);
  clip->path = std::move(address);
  RunInBackground([clip] {
    try {
      auto request = HttpRequest::Get(clip->path);
      request.localFiles = true;
      // This is a background job already, so decoding happens right here. The captured pointer
      // keeps the clip alive until then.
      clip->Open(clip, HttpStream(request).ReadAll(), true);
    } catch (const std::exception& error) {
      LogError("Sound " + clip->path + ": " + error.what());
      clip->Finish(State::Failed);
    }
  });
  return clip;
}

// Reads the header. Then decodes the file, or only scans a long one, here or in the background.
void AudioClip::Open(const std::shared_ptr<AudioClip>& self, std::string bytes, bool here) {
  // A file of 99,999 bytes is decoded in full; one of 100,000 is only measured and stays packed.
  const bool staysPacked = bytes.size() >= kShort;
  auto file = std::make_shared<SoundReader>(std::move(bytes));
  {
    // Stored before decoding, so that the length and format can be asked for while the clip still
    // loads.
    std::scoped_lock lock(mutex);
    channels = file->Channels(), rate = file->Rate();
    frames = static_cast<int>(file->Frames());
  }
  // The slow work is done without the lock, which is held only to store the results. `exact`
  // counts frames: 88,200 samples in stereo are 44,100.
  auto read = [self, file, staysPacked] {
    std::vector<std::int16_t> samples;
    std::int64_t exact = 0;
    if (staysPacked)
      exact = file->Measure();
    else
      samples = file->ReadAll(), exact = std::ssize(samples) / file->Channels();
    std::scoped_lock lock(self->mutex);
    if (staysPacked) self->packed = file;
    self->decoded = std::move(samples);
    self->frames = static_cast<int>(exact);
  };
  if (here) {
    read();
    return Finish(State::Loaded);
  }
  // Counted before the job is handed over, so that a WaitForSoundDecoding right after this does
  // not miss it.
  ++decoding;
  RunInBackground([self, read] {
    try {
      read();
      self->Finish(State::Loaded);
    } catch (const std::exception& error) {
      LogError("Sound " + self->path + ": " + error.what());
      self->Finish(State::Failed);
    }
    --decoding;
    decoding.notify_all();
  });
}

void AudioClip::Finish(State now) {
  std::scoped_lock lock(mutex);
  state = now;
  finished.notify_all();
}

AudioClip::State AudioClip::GetState() const {
  std::scoped_lock lock(mutex);
  return state;
}

bool AudioClip::LoadNow() {
  std::unique_lock lock(mutex);
  finished.wait(lock, [&] { return state != State::Loading; });
  return state == State::Loaded;
}

int AudioClip::Frames() const {
  std::scoped_lock lock(mutex);
  return frames;
}
int AudioClip::Channels() const {
  std::scoped_lock lock(mutex);
  return channels;
}
int AudioClip::Rate() const {
  std::scoped_lock lock(mutex);
  return rate;
}
float AudioClip::Length() const {
  std::scoped_lock lock(mutex);
  return static_cast<float>(frames) / static_cast<float>(rate);
}

// Returns the number of frames copied, which is smaller near the end: of 100 frames, 20 from frame
// 90 give 10. `samples` needs room for that many frames times the channels.
int AudioClip::Copy(int frame, int count, float* samples) const {
  std::scoped_lock lock(mutex);
  if (state != State::Loaded || frame < 0 || frame >= frames) return 0;
  count = std::min(count, frames - frame);
  CopyLocked(frame, count, samples);
  return count;
}

// The caller must hold the mutex and have checked the range.
void AudioClip::CopyLocked(int frame, int count, float* samples) const {
  auto from = static_cast<std::size_t>(frame) * static_cast<std::size_t>(channels),
       left = static_cast<std::size_t>(count) * static_cast<std::size_t>(channels);
  // Setting `left` to 0 here skips the loop below.
  if (!written.empty()) std::copy_n(written.data() + from, std::exchange(left, 0), samples);
  while (left > 0) {
    const auto at = static_cast<std::int64_t>(from) / channels;
    // A packed file may give fewer samples than needed, so the loop asks again from the frame
    // reached. Decoded samples suffice in one turn.
    const auto some = packed ? packed->From(at) : std::span(decoded).subspan(from);
    const auto size = std::min(left, some.size());
    samples = std::transform(some.begin(), some.begin() + static_cast<std::ptrdiff_t>(size), samples,
                             [](std::int16_t s) { return static_cast<float>(s) / 32768; });
    from += size, left -= size;
  }
}

// Gives all or nothing. Only whole frames count: room for 5 floats in stereo means 2 frames.
bool AudioClip::Read(int frame, std::vector<float>& samples) const {
  int count = static_cast<int>(samples.size()) / Channels();
  return frame >= 0 && frame <= Frames() - count && Copy(frame, count, samples.data()) == count;
}

bool AudioClip::Write(int frame, const std::vector<float>& samples) {
  std::scoped_lock lock(mutex);
  auto from = static_cast<std::size_t>(std::max(frame, 0)) * static_cast<std::size_t>(channels);
  auto size = static_cast<std::size_t>(frames) * static_cast<std::size_t>(channels);
  // `from > size` is tested before the subtraction, which would wrap around otherwise.
  if (state != State::Loaded || frame < 0 || from > size || samples.size() > size - from) return false;
  if (written.empty()) {
    // The first write turns the whole clip into floats. They are gathered in `all`, because
    // CopyLocked reads the old samples only while `written` is empty; after that the old forms can
    // go.
    std::vector<float> all(size);
    CopyLocked(0, frames, all.data());
    written = std::move(all);
    decoded = {}, packed = nullptr;
  }
  std::copy(samples.begin(), samples.end(), written.begin() + static_cast<std::ptrdiff_t>(from));
  return true;
}
