// The voice and the accompaniment of an export, on their way to the mixdown.
#include "client/config/client_configs.hpp"
#include "client/core/helper.hpp"
#include "client/karaoke/export/audio_share_tool.hpp"
#include "client/karaoke/voice/play_audio_data.hpp"
#include "client/model/voice/audio_tool.hpp"
#include "engine/http/http.hpp"
#include "engine/sound/audio_clip.hpp"

namespace {

// Percent that the stages lead up to.
constexpr int kHasVoice = 15, kHasMusic = 25, kHasSamples = 35, kForEachBlock = 5, kIsEncoded = 85;

// At a source rate of 44100, 400 samples of one channel become 100, as Mixdown::kRate is 11025.
Mixdown::Stereo AtExportRate(const Mixdown::Samples& interleaved, int channels, int rate) {
  const auto sound = Mixdown::separateChannel(interleaved, channels);
  return {Mixdown::resample(sound.left, rate, Mixdown::kRate),
          Mixdown::resample(sound.right, rate, Mixdown::kRate)};
}

}  // namespace

void AudioShareTool::Mix(std::function<void(Mixdown&)> step) {
  Work(_thread3, [this, step = std::move(step)] {
    // A step may encode no block, one or several, so the progress follows the difference in the
    // count. A block of the default size holds 1048576 samples, about 95 seconds of sound.
    const int before = mixdown->EncodedBlocks();
    step(*mixdown);
    _workdata->progressmax += kForEachBlock * (mixdown->EncodedBlocks() - before);
    if (!mixdown->IsWhole()) return;
    _workdata->progressmax = kIsEncoded;
    _thread3.RunOnMain([this] { Later([this] { CreateVoiceFileFinish(); }); });
  });
}

// On the first worker. The recording may be a stranger's: neither its places nor its amount are believed.
void AudioShareTool::TokenRecMusic(int longest) {
  constexpr int kChannels = 2, kPerExported = AudioTool::kRate / Mixdown::kRate;
  const int last = longest * AudioTool::kRate;
  // For a limit of 200 seconds, the frames may add up to 400 seconds. Each decoded frame is
  // subtracted below, and the count has 64 bits because the doubled number may not fit into an
  // int.
  std::int64_t allowed = std::int64_t{2} * last;  // samples; frames may overlap
  for (auto& record : _workdata->gameRecorder->ktvGameRecord->audioRecords) {
    if (hasEnded) return;
    auto& frame = record->audio;
    if (!(record->time >= 0) || !frame) continue;
    // Checked before decoding. The mixdown adds blocks until it reaches the end of a frame, so
    // this bound also limits its memory.
    if (frame->begin < 0 || frame->end < frame->begin || frame->end > last)
      throw DamagedRecording("a voice lies outside its song");
    int length = frame->length, size = 0;
    auto pcm = AudioTool::DecodeAudio(frame->buffer.value_or(Bytes()), length, size);
    if (!pcm) throw DamagedRecording("a voice cannot be decoded");
    const auto samples = PlayAudioData::AudioDataToF16(*pcm, size);
    if ((allowed -= std::ssize(samples) / kChannels) < 0)
      throw DamagedRecording("more voice than a song holds");
    // Both ends are rounded down, not the length, so that frames that touch still touch after the
    // division. If kPerExported is 4, a frame from 6 to 13 gets `idx` 1 and `len` 2, and one that
    // begins at 13 starts at 3.
    const int idx = frame->begin / kPerExported, len = frame->end / kPerExported - idx;
    // The capture is evaluated here, so the resampling runs on this worker and the third one just
    // adds the result.
    Mix([voice = AtExportRate(samples, kChannels, AudioTool::kRate), idx, len](Mixdown& mix) {
      mix.SendNewRecData(voice, idx, len);
    });
  }
  _workdata->progressmax = kHasVoice;
  // Must come after the frames: once both sides have finished, the file is closed and later
  // samples no longer get into it.
  Mix(&Mixdown::SendRecDataFinish);
}

Routine AudioShareTool::TokenBgMusic() {
  constexpr int kTries = 5, kBetweenTries = 2, kDownloadFailed = 9173;
  const std::string url = Format("{1}{0}-inst.mp3", _workdata->songid, ClientConfigs::Instance().singSongUrl);
  LogInfo(url);
  for (int tries = 0; tries < kTries; ++tries) {
    if (tries) co_await Seconds(kBetweenTries);
    auto clip = AudioClip::FromAddress(url);
    while (clip->GetState() == AudioClip::State::Loading) co_await NextFrame();
    if (clip->IsLoaded()) {
      _workdata->progressmax = kHasMusic;
      PrintTime("accompaniment");
      Work(_thread2, [this, clip] { LoadMaAudioCallBack(clip); });
      co_return;
    }
    LogError("down url fail:" + url);
  }
  WorkFail(Helper::GetLanguage(kDownloadFailed));
}

// On the second worker.
void AudioShareTool::LoadMaAudioCallBack(std::shared_ptr<AudioClip> clip) {
  // The cast comes before the multiplication, so that the product of frames and channels is not
  // computed as an int.
  Mixdown::Samples samples(static_cast<std::size_t>(clip->Frames()) * clip->Channels());
  if (samples.empty() || !clip->Read(0, samples))
    throw std::runtime_error("the accompaniment cannot be read");
  _workdata->progressmax = kHasSamples;
  Mix([music = AtExportRate(samples, clip->Channels(), clip->Rate())](Mixdown& mix) {
    mix.SendNewBgData(music, 0, static_cast<int>(music.left.size()));
  });
  Mix(&Mixdown::SendBgDataFinish);
}
