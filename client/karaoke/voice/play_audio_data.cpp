/*
 * Turns decoded blocks, pushed from another thread, into steady sound on the main thread.
 * PlayClipData only queues them; Update takes them off, AddBlock places each in the window by its
 * position, and SetAudioData copies the window into the looping clip. Everything is measured
 * against `played`, which grows without wrapping, while places in the clip are the same positions
 * modulo kClip. StartPlay must come first, because blocks are dropped while m_Begin is false.
 * StopPlay only lowers that flag, and Update ends playback later.
 */
#include "client/karaoke/voice/play_audio_data.hpp"

#include "client/model/voice/audio_tool.hpp"
#include "client/world/sound/sing_mix.hpp"
#include "client/world/sound/singing_mixers.hpp"
#include "engine/base/time.hpp"

CLASS(PlayAudioData, LuaBehaviour);
FIELDS(PlayAudioData, m_AudioSource, m_IsStart, m_PlayFinish, m_FirstWaiteTimes, m_WaiteTimes,
       m_MaxDataLength);
METHODS(PlayAudioData, StopPlay, PlayClipData, AudioDataToF16, PlayedSamples);  // some run on other threads

namespace {
constexpr std::int64_t kClip = PlayAudioData::m_MaxDataLength, kWindow = kClip / 8 * 6;
constexpr std::int64_t kSecond = 2 * AudioTool::kRate;
constexpr std::int64_t kLastMoment = kSecond / 2;  // this close to playback, copy the window anyway
constexpr double kCleanSeconds = 2, kPatienceSeconds = 3;
constexpr float kHighPassHertz = 100, kResonance = 2;
}  // namespace

PlayAudioData* PlayAudioData::Init() {
  SCRIPTED_STATIC(PlayAudioData, Init);
  auto* object = new Node("__PlayRecrodObj__");
  World::KeepAcrossScenes(object);
  return object->Add<PlayAudioData>();
}

void PlayAudioData::Wake() {
  LuaBehaviour::Wake();
  m_AudioSource = node->GetOrAdd<AudioSource>();
  // The clip's length counts samples of two channels, so it is half the number of values.
  m_AudioSource->clip = AudioClip::Create("playRecordClip", m_MaxDataLength / 2, 2, AudioTool::kRate);
  m_AudioSource->loop = true;
  m_AudioSource->highPass = kHighPassHertz;
  m_AudioSource->resonance = kResonance;
  m_NowData.resize(kWindow);
  node->Add<SingVoiceSetMixer>();
  Listen(MH_Sing, MA_SetVolume, {this, &PlayAudioData::OnSetVolume});
  const SingMix mix = SingMix::Stored();
  mix.Apply();
  mix.Store();
  SingMix::Reset();                       // an anchor may talk before the song
  SingMix::Raise(MA_SetVoiceSfx, false);  // drops earlier recordings' mixer settings
  SingMix::Raise(MA_SetVoiceChangePitch, 0);
}

void PlayAudioData::OnSetVolume(Args args) {
  SCRIPTED(PlayAudioData, OnSetVolume, args);
  m_AudioSource->volume = args.Get<float>(0);
}

std::vector<float> PlayAudioData::AudioDataToF16(const Bytes& pcmArr, int dataSize) {
  return AudioTool::ToFloats(pcmArr, dataSize);
}

void PlayAudioData::StartPlay(VoidCallBack onStartPlay) {
  SCRIPTED(PlayAudioData, StartPlay, onStartPlay);
  AudioTool::LogOnMainThread("PlayAudioData::StartPlay");
  // Old blocks must go before m_Begin lets new ones in, or they would play as part of this run.
  m_Datas.Clear();
  m_OnStartPaly = onStartPlay;
  m_PlayFinish = false;
  m_Begin = true;
  RestartBuffering();
}

void PlayAudioData::RestartBuffering() {
  // Also cancels a playAudio that still waits for its frame and would start the emptied clip.
  StopAllRoutines();
  m_AudioSource->Stop();
  if (std::exchange(m_IsStart, false)) Write(0, kClip, nullptr);
  // The window must hold zeros wherever no block was placed, as gaps are copied like sound. At -1
  // and -1 there is nothing to fill.
  std::fill_n(m_NowData.begin(), m_NowEndPos - m_NowBeginPos, 0.0f);
  m_NowBeginPos = m_NowEndPos = -1;
  m_SetDataTimes = 0;
  isBehind = false;
}

void PlayAudioData::StopPlay() {
  AudioTool::LogOnMainThread("PlayAudioData::StopPlay");
  m_Begin = false;
}

void PlayAudioData::PlayClipData(const Bytes& pcmArr, int dataSize, int beginTime, int endTime) {
  if (!m_Begin || dataSize < 2 || beginTime < 0 || endTime <= beginTime) return;
  // Two bytes make one value, so this keeps at most 661,500 values, the whole window.
  const auto size = std::min<std::size_t>(static_cast<std::size_t>(dataSize), 2 * kWindow);
  m_Datas.Push({Bytes(pcmArr.substr(0, size)), beginTime, endTime});
}

void PlayAudioData::Update() {
  if (m_PlayFinish) return;
  played += PlayedSinceUpdate();
  if (!m_Begin) {
    // m_NowBeginPos is the end of what was copied into the clip, so playback runs up to there and
    // no further.
    if (m_AudioSource->IsPlaying() && played < m_NowBeginPos) return;
    m_AudioSource->Stop();
    AudioTool::LogOnMainThread("PlayAudioData::Play finish");
    m_PlayFinish = true;
    return;
  }
  // Stops after a copy, which leaves the other queued blocks to later frames.
  while (auto block = m_Datas.Pop())
    if (AddBlock(*block)) break;
  if (!m_IsStart) return;
  if (m_SetDataTimes > 0 && played + kLastMoment > m_NowBeginPos) SetAudioData();
  if (Time::Real() - lastCleanTime > kCleanSeconds) ClearPlayed();
}

std::int64_t PlayAudioData::PlayedSinceUpdate() const {
  if (!m_IsStart) return 0;
  // The clip's position wraps, `played` does not. With `played` at 881,000 and the source at
  // sample 100, the step is 200 - 881,000 + 882,000 = 1,200. A source that falls back by 1,000
  // values gives 881,000, which counts as no step.
  const std::int64_t step = (2 * m_AudioSource->Frame() - played % kClip + kClip) % kClip;
  return step < kClip - kSecond ? step : 0;  // a larger step is backward jitter
}

std::int64_t PlayAudioData::PlayedSamples() const { return (played + PlayedSinceUpdate()) / 2; }

// True if the sender restarted, stalled, or sends bad data.
bool PlayAudioData::IsAnotherStream(std::int64_t begin, std::int64_t end) {
  // Positions far before the window mean that the sender counts from the beginning again.
  if (m_NowBeginPos - begin > kWindow) return true;
  if (!m_IsStart) return false;
  // lastInTime stops moving once a block has come too late, so it marks where a run of late blocks
  // began.
  if (!std::exchange(isBehind, end < played)) lastInTime = Time::Real();
  return begin > played + kClip || Time::Real() - lastInTime > kPatienceSeconds;
}

bool PlayAudioData::AddBlock(const DecodedBlocks::Block& block) {
  const std::int64_t begin = 2 * std::int64_t{block.begin};
  const std::int64_t end = std::min(2 * std::int64_t{block.end}, begin + kWindow);
  if (IsAnotherStream(begin, end)) RestartBuffering();
  if (begin < m_NowBeginPos) {
    AudioTool::LogOnMainThread(Format("beginPos:{0}    endPos:{1}    m_NowBeginPos:{2}    m_NowEndPos:{3}",
                                      begin, end, m_NowBeginPos, m_NowEndPos));
    return false;
  }
  // With the window at 0, a block from 660,000 to 664,000 ends past 661,500. What was collected is
  // then copied, and the window moves to the new block.
  const bool overflows = m_NowBeginPos >= 0 && end - m_NowBeginPos > kWindow;
  if (overflows) m_IsStart ? SetAudioData() : RestartBuffering();  // a start that far back would lag for good
  if (m_NowBeginPos < 0 || overflows) m_NowBeginPos = m_NowEndPos = begin;

  std::vector<float> values = AudioDataToF16(block.pcm, static_cast<int>(block.pcm.size()));
  // Pads short sound with silence or cuts long sound, so that a block fills exactly the time it
  // claims.
  values.resize(static_cast<std::size_t>(end - begin));
  std::ranges::copy(values, m_NowData.begin() + (begin - m_NowBeginPos));
  m_NowEndPos = std::max(m_NowEndPos, end);
  if (++m_SetDataTimes < (m_IsStart ? m_WaiteTimes : m_FirstWaiteTimes)) return overflows;
  SetAudioData();
  return true;
}

void PlayAudioData::SetAudioData() {
  SCRIPTED(PlayAudioData, SetAudioData);
  if (!m_IsStart) played = cleared = m_NowBeginPos;
  // Must precede the write: new sound may land in the clip where played sound lies, and clearing
  // afterwards would erase it.
  ClearPlayed();
  // Skips what is already too late, and stays within one clip of playback, beyond which it would
  // overwrite sound not yet heard.
  const std::int64_t from = std::max(m_NowBeginPos, played), to = std::min(m_NowEndPos, played + kClip);
  if (from < to) Write(from, to, &m_NowData[static_cast<std::size_t>(from - m_NowBeginPos)]);
  std::fill_n(m_NowData.begin(), m_NowEndPos - m_NowBeginPos, 0.0f);
  m_NowBeginPos = m_NowEndPos;
  m_SetDataTimes = 0;
  if (std::exchange(m_IsStart, true)) return;
  m_AudioSource->SetFrame(static_cast<int>(played % kClip / 2));
  Run(playAudio());
}

// Silences played sound: the clip loops.
void PlayAudioData::ClearPlayed() {
  // More than one clip back, the same places would only be silenced twice.
  Write(std::max(cleared, played - kClip), played, nullptr);
  cleared = played;
  lastCleanTime = Time::Real();
}

void PlayAudioData::Write(std::int64_t from, std::int64_t to, const float* values) {
  while (from < to) {
    // Splits at the clip's end: 881,000 to 883,000 becomes 1,000 values at sample 440,500 and
    // 1,000 at sample 0.
    const std::int64_t count = std::min(to - from, kClip - from % kClip);
    m_AudioSource->clip->Write(static_cast<int>(from % kClip / 2),
                               values ? std::vector<float>(values, values + count)
                                      : std::vector<float>(static_cast<std::size_t>(count)));
    from += count;
    if (values) values += count;
  }
}

Routine PlayAudioData::playAudio() {
  SCRIPTED_ROUTINE(PlayAudioData, playAudio);
  co_await NextFrame();
  // StopPlay may have come during the awaited frame. The callback below runs after each restart of
  // buffering too, not just once per StartPlay.
  if (!m_Begin) co_return;
  m_AudioSource->Play();
  AudioTool::LogOnMainThread("PlayAudioData::playAudio!");
  m_OnStartPaly();
}
