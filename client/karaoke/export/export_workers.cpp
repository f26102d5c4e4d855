/*
 * Does the heavy work of an export on three threads. The voice is decoded and resampled on the
 * first, the accompaniment on the second, and both go through Mix to the third, whose jobs alone
 * use the mixdown, so it needs no lock. Both sources must be added, because the file becomes whole
 * when both have finished. Work wraps each job and turns the first exception into `ended(false)`.
 * The main thread has to keep calling MainRunning to receive the result.
 */
#include "client/karaoke/export/export_workers.hpp"

#include "client/model/voice/audio_tool.hpp"
#include "engine/base/log.hpp"
#include "engine/sound/audio_clip.hpp"

namespace {

// Percent at the end of each stage, and added for each block.
constexpr int kHasVoice = 15, kHasSamples = 35, kForEachBlock = 5, kIsEncoded = 85;

// A mono source gives the same sound on both sides, as separateChannel takes the first and the
// last channel.
Mixdown::Stereo ResampleForExport(const Mixdown::Samples& interleaved, int channels, int rate) {
  const auto sound = Mixdown::separateChannel(interleaved, channels);
  return {Mixdown::resample(sound.left, rate, Mixdown::kRate),
          Mixdown::resample(sound.right, rate, Mixdown::kRate)};
}

}  // namespace

// `progress` is kept as a reference, so the number must outlive this object.
ExportWorkers::ExportWorkers(std::string path, std::atomic<int>& progress, std::function<void(bool)> ended)
    : progress(progress), ended(std::move(ended)), mixdown(std::move(path)) {}

// Set before the members are destroyed, so that jobs still waiting return at once and a late
// exception no longer calls `ended`.
ExportWorkers::~ExportWorkers() { hasStopped = true; }

void ExportWorkers::MainRunning() {
  for (OneThread* worker : {&_thread, &_thread2, &_thread3}) worker->MainRunning();
}

void ExportWorkers::AddVoice(std::vector<VoiceFrame> frames, int longestSeconds) {
  Work(_thread, [=, this, frames = std::move(frames)] { TokenRecMusic(frames, longestSeconds); });
}

void ExportWorkers::AddAccompaniment(std::shared_ptr<AudioClip> clip) {
  Work(_thread2, [this, clip] { LoadMaAudioCallBack(*clip); });
}

void ExportWorkers::Work(OneThread& worker, std::function<void()> job) {
  worker.RunOnThread([this, &worker, job = std::move(job)] {
    try {
      if (!hasStopped) job();
    } catch (const std::exception& fault) {
      LogWarning(fault.what());
      // Several workers may fail, but the exchange lets the first one report it. The flag also
      // makes the jobs still queued do nothing.
      if (!hasStopped.exchange(true)) worker.RunOnMain([this] { ended(false); });
    }
  });
}

void ExportWorkers::Mix(std::function<void(Mixdown&)> step) {
  Work(_thread3, [this, step = std::move(step)] {
    const int before = mixdown.EncodedBlocks();
    step(mixdown);
    // If one step encodes three blocks at 35 percent, the stage becomes 50.
    progress += kForEachBlock * (mixdown.EncodedBlocks() - before);
    // The later of the two finish steps makes the file whole, and success is reported from there.
    if (!mixdown.IsWhole()) return;
    progress = kIsEncoded;
    _thread3.RunOnMain([this] { ended(true); });
  });
}

// Decodes the voice on the first worker. Checks positions and length, as another client may have recorded it.
void ExportWorkers::TokenRecMusic(const std::vector<VoiceFrame>& frames, int longestSeconds) {
  constexpr int kChannels = 2, kPerExported = AudioTool::kRate / Mixdown::kRate;
  const int last = longestSeconds * AudioTool::kRate;
  std::int64_t allowed = std::int64_t{2} * last;  // samples; frames may overlap
  for (auto& frame : frames) {
    // Lets a cancelled export stop between two frames instead of decoding the rest.
    if (hasStopped) return;
    // A frame may be empty or end exactly at the limit. Anything beyond would make the mixdown add
    // blocks for it.
    if (frame.begin < 0 || frame.end < frame.begin || frame.end > last)
      throw std::runtime_error("a voice lies outside its song");
    int length = frame.length, size = 0;
    auto pcm = AudioTool::DecodeAudio(frame.aac, length, size);
    if (!pcm) throw std::runtime_error("a voice cannot be decoded");
    const auto samples = AudioTool::ToFloats(*pcm, size);
    if ((allowed -= std::ssize(samples) / kChannels) < 0)
      throw std::runtime_error("more voice than a song holds");
    // Dividing both ends keeps adjoining frames adjoining, which a rounded length would not.
    const int idx = frame.begin / kPerExported, len = frame.end / kPerExported - idx;
    Mix([voice = ResampleForExport(samples, kChannels, AudioTool::kRate), idx, len](Mixdown& mix) {
      mix.SendNewRecData(voice, idx, len);
    });
  }
  progress = kHasVoice;
  // Queued behind the frames, as the mixdown encodes what it has once both sides are finished.
  Mix(&Mixdown::SendRecDataFinish);
}

// Resamples the accompaniment on the second worker.
void ExportWorkers::LoadMaAudioCallBack(const AudioClip& clip) {
  Mixdown::Samples samples(static_cast<std::size_t>(clip.Frames()) * clip.Channels());
  if (samples.empty() || !clip.Read(0, samples)) throw std::runtime_error("the accompaniment cannot be read");
  progress = kHasSamples;
  // Resampled while the capture is built, thus still on the second worker.
  Mix([music = ResampleForExport(samples, clip.Channels(), clip.Rate())](Mixdown& mix) {
    mix.SendNewBgData(music, 0, static_cast<int>(music.left.size()));
  });
  Mix(&Mixdown::SendBgDataFinish);
}
