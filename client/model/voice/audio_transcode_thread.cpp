/*
 * Gathers audio chunks into a batch and encodes or decodes it on a worker thread, which also runs
 * the callbacks. AppendData places chunks by position and wakes the worker after every
 * mMaxWaiteDataTimes accepted chunks; Close wakes it once more for the rest and the finish
 * callback. mBufferLock guards the state both sides share, while mFailBuffer and mTransformSize
 * belong to the worker as long as it runs. Start and the destructor join the worker, so neither
 * may be called from a callback.
 */
#include "client/model/voice/audio_transcode_thread.hpp"

#include "client/model/voice/audio_tool.hpp"
#include "engine/base/reflect.hpp"

RECORD(AudioTranscodeThread);
FIELDS(AudioTranscodeThread, mMaxWaiteDataTimes);
METHODS(AudioTranscodeThread, AppendData, Close, Log);

namespace {
constexpr std::int64_t kLargestBatch = AudioTool::msMaxBufferLength;
constexpr std::int64_t kLatest = 64 * 1024;  // bytes that a chunk may be late: some eight seconds
constexpr int kBytesPerSample = 2;
}  // namespace

AudioTranscodeThread::AudioTranscodeThread(bool isEncode) : mIsEncode(isEncode) {
  if (isEncode) mEncodeBuff.resize(AudioTool::msMaxBufferLength);
}

AudioTranscodeThread::~AudioTranscodeThread() { Join(); }

void AudioTranscodeThread::Log(std::string info) { AudioTool::LogOnMainThread(std::move(info)); }

void AudioTranscodeThread::Start(TranscodeCallBack callBack, TranscodeFinishCallBack finish) {
  // The old worker must have ended before its callbacks and buffers are replaced.
  Join();
  mEncodeCallBack = std::move(callBack);
  mFinishCallBack = std::move(finish);
  mFailBuffer = {};
  mTransformSize = 0;
  // Discard takes mBufferLock itself, so it comes before the lock below.
  Discard();
  std::scoped_lock lock(mBufferLock);
  mExit = false;
  mTranscodeThread = std::thread(&AudioTranscodeThread::EncodeThread, this);
}

void AudioTranscodeThread::Discard() {
  std::scoped_lock lock(mBufferLock);
  mMainBuffer = {};
  // -1 means no position yet; the next chunk sets it.
  mBenginPos = -1;
  mCurWaiteDataTimes = 0;
}

void AudioTranscodeThread::Close() {
  std::scoped_lock lock(mBufferLock);
  // Only the first call wakes the worker. Another wake after its end would raise busy with nobody
  // to lower it, and WaitForAll would hang.
  if (!std::exchange(mExit, true)) WakeUp();
}

void AudioTranscodeThread::Join() {
  Close();
  if (mTranscodeThread.joinable()) mTranscodeThread.join();
}

void AudioTranscodeThread::WakeUp() {
  // Callers hold mBufferLock. Wakes that the worker hasn't taken up yet count as one, matching its
  // single decrement per round.
  if (!std::exchange(isWoken, true)) ++busy;
  mHaveDataEvent.notify_one();
}

void AudioTranscodeThread::WaitForAll() {
  // A wait ends at any change, say from 2 to 1, so the loop goes on until the count is 0.
  for (int now = busy; now > 0; now = busy) busy.wait(now);
}

void AudioTranscodeThread::AppendData(const Bytes& data, int size, int pos, int beginTime, int endTime) {
  if (size <= 0 || size > std::ssize(data) || size > kLargestBatch || pos < 0) return;
  std::scoped_lock lock(mBufferLock);
  if (mExit) return;
  Bytes& batch = mMainBuffer.bytes;
  // A jump in either direction starts a new batch, instead of padding with zeros or dropping all later data
  // as late.
  if (mBenginPos < 0 || pos - mBenginPos + size > kLargestBatch || mBenginPos - pos > kLatest) {
    mBenginPos = pos;
    batch.clear();
  }
  if (pos < mBenginPos) return;  // too late: that batch was taken
  // The times must be set before the resize below, while an empty batch can still be recognised.
  mMainBuffer.begin = batch.empty() ? beginTime : std::min(mMainBuffer.begin, beginTime);
  mMainBuffer.end = batch.empty() ? endTime : std::max(mMainBuffer.end, endTime);
  const auto offset = static_cast<std::size_t>(pos - mBenginPos), count = static_cast<std::size_t>(size);
  // Gaps become zeros and overlaps are overwritten. If a batch from 100 holds 100 bytes, a chunk
  // of 100 at 300 goes to offset 200, with zeros in between.
  batch.resize(std::max(batch.size(), offset + count));
  data.copy(batch.data() + offset, count);
  if (++mCurWaiteDataTimes < mMaxWaiteDataTimes) return;
  mCurWaiteDataTimes = 0;
  WakeUp();
}

void AudioTranscodeThread::EncodeThread() {
  Batch batch;
  for (bool isClosing = false; !isClosing;) {
    {
      std::unique_lock lock(mBufferLock);
      // The flag covers wakes sent before the wait began as well as spurious ones.
      mHaveDataEvent.wait(lock, [&] { return isWoken; });
      isWoken = false;
      // Read under the same lock as the swap, so the last batch holds everything accepted before
      // closing.
      isClosing = mExit;
      batch.bytes.clear();
      std::swap(batch, mMainBuffer);
      // The next batch continues where this one ended: after 4096 bytes from 0, earlier positions
      // are late.
      mBenginPos += std::ssize(batch.bytes);
    }
    if (!batch.bytes.empty())
      RunGuarded("The voice's worker", [&] { mIsEncode ? Encode(batch, isClosing) : Decode(batch); });
    if (isClosing) RunGuarded("The voice's worker", [&] { mFinishCallBack(); });
    // Lowered after the callbacks, so WaitForAll also waits for them.
    --busy;
    busy.notify_all();
  }
}

void AudioTranscodeThread::Encode(Batch& batch, bool isClosing) {
  if (!mFailBuffer.bytes.empty()) {
    // Bytes that failed last time go in front, with their begin time; the end time stays that of
    // the new data.
    batch.bytes.insert(0, mFailBuffer.bytes);
    batch.begin = mFailBuffer.begin;
    mFailBuffer.bytes.clear();
  }
  if (const auto excess = std::ssize(batch.bytes) - kLargestBatch; excess > 0) {  // else every try would fail
    // Rounded up to whole samples, so an excess of 5 bytes drops the oldest 3 samples, or 6 bytes,
    // and begin moves on by 3.
    const auto samples = (excess + kBytesPerSample - 1) / kBytesPerSample;
    batch.bytes.erase(0, static_cast<std::size_t>(samples * kBytesPerSample));
    batch.begin += static_cast<int>(samples);
  }
  int size = static_cast<int>(batch.bytes.size());
  // A length of 0 keeps the batch for the next round, except when closing, since no round follows.
  if (const int length = AudioTool::EncodeAudio(batch.bytes, size, mEncodeBuff))
    Deliver(mEncodeBuff, length, batch);
  else if (!isClosing)
    mFailBuffer = batch;
}

void AudioTranscodeThread::Decode(const Batch& batch) {
  int size = static_cast<int>(batch.bytes.size()), length = 0;
  const auto samples = AudioTool::DecodeAudio(batch.bytes, size, length);
  // Samples exist only if length is above 0. A block that fails is dropped, not tried again as in
  // Encode.
  if (length > 0) Deliver(*samples, length, batch);
}

void AudioTranscodeThread::Deliver(const Bytes& bytes, int length, const Batch& batch) {
  // The exchange gives the total before this block: lengths of 1000 and 500 are delivered at
  // positions 0 and 1000.
  const auto position = static_cast<int>(std::exchange(mTransformSize, mTransformSize + length));
  mEncodeCallBack(bytes, length, position, batch.begin, batch.end);
}
