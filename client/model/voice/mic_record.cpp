/*
 * Records the microphone into a short looping clip and passes whatever is new in it to an encoding
 * worker. StartRecord opens the device, and CheckIfBegin waits until it runs, starts the worker
 * and sets mbStartRecord, which lets Update read. Each read converts the samples since
 * mLastRecordPos to 16-bit values and appends them at mTotalPcmSize, the position in the song.
 * Time without samples advances that position through Skip, so later singing keeps its place.
 * StopRecord closes the worker, which still delivers its last block.
 */
#include "client/model/voice/mic_record.hpp"

#include "client/model/voice/audio_tool.hpp"
#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/microphone.hpp"

CLASS(MicRecord, LuaBehaviour);
FIELDS(MicRecord, mMicArray, mbReady, mbStartRecord, msOnceTime, msRescaleFactor, RECORD_TIME,
       mbRecordFinish);
METHODS(MicRecord, IsOpen, StopAndSettle);

namespace {
constexpr int kClipSamples = MicRecord::RECORD_TIME * AudioTool::kRate, kReadsInABlock = 2;
constexpr float kLoudnessScale = 0.03f;
constexpr double kLongestGap = 600;  // seconds; longer than any song
constexpr double kPatience = 2;      // seconds without samples until the device counts as lost
}  // namespace

Maybe<MicRecord> MicRecord::Init() {
  SCRIPTED_STATIC(MicRecord, Init);
  auto devices = Microphone::Devices();
  for (auto& name : devices) AudioTool::LogOnMainThread("device name = " + name);
  if (devices.empty()) return AudioTool::LogOnMainThread("no mic device"), nullptr;
  auto* object = new Node("__MicRecrodObj__");
  World::KeepAcrossScenes(object);
  auto* source = object->Add<AudioSource>();
  auto* recorder = object->Add<MicRecord>();
  recorder->mAudioSource = source;
  recorder->mMicArray = std::move(devices);
  recorder->mbReady = true;
  recorder->recordSamples.resize(kClipSamples);
  // Two bytes per sample. One read never yields more than the clip holds, so the buffer needs no
  // growth while recording.
  recorder->audioBuffer.resize(2 * kClipSamples);
  AudioTool::LogOnMainThread("Init mic >Succeed");
  return recorder;
}

bool MicRecord::StartRecord(VoidCallBack onMicStart, OnFloatChange onGetVolume, OnEncodeBuffer onEncode) {
  SCRIPTED(MicRecord, StartRecord, onMicStart, onGetVolume, onEncode);
  AudioTool::LogOnMainThread("MicRecord::StartRecord");
  if (!mbReady || IsOpen()) return false;
  mEncodeTool.Join();  // the previous run's block goes to its own callback
  mOnMicStart = onMicStart;
  mOnGetVolume = onGetVolume;
  mOnEncode = onEncode;
  if (!OpenDevice()) return false;
  // CheckIfBegin may finish at once if the device already records. It has cleared `beginning` by
  // then, so a finished routine is not stored.
  if (auto routine = Run(CheckIfBegin()); routine && !routine->IsDone()) beginning = routine;
  return true;
}

// Lists the devices anew, since one that was plugged in again may have a new name.
bool MicRecord::OpenDevice() {
  mAudioSource->Stop();
  mAudioSource->clip = nullptr;
  auto devices = Microphone::Devices();
  if (devices.empty()) return false;
  mMicArray = std::move(devices);
  // The clip loops, so the device writes it as a ring, and muting keeps singers from hearing
  // themselves.
  mAudioSource->loop = mAudioSource->mute = true;
  mAudioSource->volume = 1;
  mAudioSource->clip = Microphone::Start(mMicArray[0], true, RECORD_TIME, AudioTool::kRate);
  if (!mAudioSource->clip) return false;
  mAudioSource->Play();
  return true;
}

// Called again every kPatience seconds while no samples come, but isLost lets whenLost run only
// once per loss. The old device is stopped before OpenDevice replaces the list of names.
// mLastRecordTime stays as it is, so the next successful read skips the whole time of the loss.
void MicRecord::ReopenDevice() {
  mPatienceEnds = Time::Real() + kPatience;
  if (!std::exchange(isLost, true) && whenLost) whenLost();
  Microphone::Stop(mMicArray.at(0));
  mLastRecordPos = 0;
  wasAway = true;
  OpenDevice();
}

// Pausing and resuming are treated alike: the next read skips the time away, and the device gets
// new patience before it counts as lost.
void MicRecord::OnPause(bool) {
  wasAway = true;
  mPatienceEnds = Time::Real() + kPatience;
}

Routine MicRecord::CheckIfBegin() {
  SCRIPTED_ROUTINE(MicRecord, CheckIfBegin);
  while (!Microphone::IsRecording(mMicArray.at(0))) co_await NextFrame();
  // Cleared before mOnMicStart runs, so that a StopRecord from that callback does not stop the
  // routine that is calling it.
  beginning = nullptr;
  mbRecordFinish = false;
  mEncodeTool.mMaxWaiteDataTimes = kReadsInABlock;
  mEncodeTool.Start({this, &MicRecord::EncodeCallBack}, {this, &MicRecord::EncodeFinishCallBack});
  mTotalPcmSize = 0;
  missing = 0;
  mLastRecordPos = Microphone::Position(mMicArray[0]);
  AudioTool::LogOnMainThread(Format("mLastRecordPos:{0}", mLastRecordPos));
  mLastRecordTime = Time::Real();
  mPatienceEnds = mLastRecordTime + kPatience;
  wasAway = isLost = false;
  mbStartRecord = true;
  mOnMicStart();
}

void MicRecord::StopRecord() {
  SCRIPTED(MicRecord, StopRecord);
  AudioTool::LogOnMainThread("MicRecord::StopRecord");
  if (!mbReady || !IsOpen()) return;
  // A routine left waiting would set mbStartRecord later, after the recording was stopped.
  if (beginning) Routines::Stop(std::exchange(beginning, nullptr));
  Microphone::Stop(mMicArray.at(0));
  if (mAudioSource) mAudioSource->Stop();
  mbStartRecord = false;
  mEncodeTool.Close();
}

void MicRecord::StopAndSettle() {
  StopRecord();
  // Also waits if StopRecord returned early because recording had already been stopped but its
  // last block is still being encoded.
  mEncodeTool.Join();
}

void MicRecord::OnDestroy() { StopAndSettle(); }

void MicRecord::Update() {
  if (!mbStartRecord || Time::Real() - mLastRecordTime < msOnceTime) return;
  const int position = Microphone::Position(mMicArray.at(0));
  // An unchanged position means no new samples. mLastRecordTime is kept, so the next read covers
  // this time too.
  if (position == mLastRecordPos) {
    if (Time::Real() > mPatienceEnds) ReopenDevice();
    return;
  }
  isLost = false;
  mPatienceEnds = Time::Real() + kPatience;
  const double now = Time::Real(), seconds = now - std::exchange(mLastRecordTime, now);
  const int from = std::exchange(mLastRecordPos, position);
  // After 2.5 seconds the position in a clip of 2 seconds has moved by only 0.5, so it cannot tell
  // how much was recorded. The clock decides instead, and these samples are dropped.
  if (std::exchange(wasAway, false) || seconds >= RECORD_TIME) {  // device paused, or buffer wrapped
    missing = 0;
    return Skip(seconds);
  }

  mAudioSource->clip->Read(0, recordSamples);
  // With a clip of 100 samples, going from 90 to 20 reads 10 samples at the end, then 20 at the
  // start, placed behind them: 30 in all.
  const bool hasWrapped = position < from;
  int count = (hasWrapped ? kClipSamples : position) - from;
  float volume = 0;
  GetClipData(recordSamples, from, count, audioBuffer, 0, volume);
  if (hasWrapped && position > 0) {
    GetClipData(recordSamples, 0, position, audioBuffer, count, volume);
    count += position;
  }
  // If 0.10 seconds passed but only 0.08 seconds of samples came, `missing` grows by 0.02. The
  // skip comes before the append, so that this read lands behind the gap.
  missing += seconds - static_cast<double>(count) / AudioTool::kRate;
  if (const double gone = lost.LastingGap(missing)) {
    missing -= gone;
    Skip(gone);
  }
  // With a total of 1000 and 500 new samples, this sends 1000 bytes at byte 2000, covering samples
  // 1000 to 1500.
  const int begin = std::exchange(mTotalPcmSize, mTotalPcmSize + count);
  mOnGetVolume(volume);
  mEncodeTool.AppendData(audioBuffer, 2 * count, 2 * begin, begin, mTotalPcmSize);
}

// Pending data must go, because a batch is contiguous and the position jumps here. Only the upper
// end is limited, since a negative value moves the position back.
void MicRecord::Skip(double seconds) {
  mEncodeTool.Discard();
  mTotalPcmSize += static_cast<int>(std::min(seconds, kLongestGap) * AudioTool::kRate);
}

int MicRecord::GetClipData(const std::vector<float>& samples, int pos, int length, Bytes& outData, int outPos,
                           float& volume) {
  SCRIPTED_STATIC(MicRecord, GetClipData, samples, pos, length, outData, outPos, volume);
  // Compares by subtraction, so that large arguments cannot overflow. On -1, neither outData nor
  // volume has been changed.
  if (pos < 0 || length < 1 || outPos < 0 || std::ssize(samples) - pos < length ||
      std::ssize(outData) / 2 - outPos < length)
    return -1;
  float sum = 0;
  char* out = outData.data() + 2 * outPos;
  for (float sample : std::span(samples.begin() + pos, static_cast<std::size_t>(length))) {
    sum += std::abs(sample);
    // Clamping keeps the value within 16 bits. A sample of 0.5 becomes 16383, written low byte
    // first as FF 3F.
    const auto value = static_cast<int>(std::clamp(sample, -1.0f, 1.0f) * msRescaleFactor);
    *out++ = static_cast<char>(value);
    *out++ = static_cast<char>(value >> 8);
  }
  volume = static_cast<float>(AudioTool::kRate / length) * kLoudnessScale * sum;
  return 2 * (outPos + length);
}

void MicRecord::EncodeCallBack(const Bytes& buff, int length, int pos, int beginTime, int endTime) {
  mOnEncode(buff, length, pos, beginTime, endTime);
}

// Runs on the worker's thread, which is why mbRecordFinish is atomic.
void MicRecord::EncodeFinishCallBack() {
  mbRecordFinish = true;
  AudioTool::LogOnMainThread("encode finish!");
}
