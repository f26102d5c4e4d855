#pragma once
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "engine/base/callback.hpp"

// A worker that encodes or decodes one stream of voice. Pieces are placed by their position in the stream, so
// they may come twice or not at all; each time it is woken it takes all that has gathered as one batch.
// The callbacks run on the worker's thread, and so are never a script's.
class AudioTranscodeThread : public Object {
 public:
  // The bytes and their number, their position in the output, and the samples that they cover.
  using TranscodeCallBack = Callback<void(const Bytes&, int length, int pos, int begin, int end)>;
  using TranscodeFinishCallBack = Callback<void()>;

  explicit AudioTranscodeThread(bool isEncode);
  ~AudioTranscodeThread() override;

  void Start(TranscodeCallBack callBack, TranscodeFinishCallBack finish);  // anew, after an earlier run's end
  void AppendData(const Bytes& data, int size, int pos, int beginTime, int endTime);  // from any thread
  void Discard();  // what it has not taken yet; the next piece begins a batch
  void Close();    // what it holds is still delivered
  void Join();     // closes, and waits for that: no callback runs afterwards
  static void Log(std::string info);

  // For whoever turns the clock by hand: returns when no worker has anything to do.
  static void WaitForAll();

  int mMaxWaiteDataTimes = 1;  // appends that wake the worker; set before Start

 private:
  struct Batch {
    Bytes bytes;
    int begin = 0, end = 0;  // samples
  };
  void EncodeThread();
  void Encode(Batch& batch, bool isClosing);
  void Decode(const Batch& batch);
  void Deliver(const Bytes& bytes, int length, const Batch& batch);
  void WakeUp();

  const bool mIsEncode;
  std::thread mTranscodeThread;

  std::mutex mBufferLock;  // of all down to the next gap
  std::condition_variable mHaveDataEvent;
  Batch mMainBuffer;
  std::int64_t mBenginPos = -1;  // of the batch's first byte
  int mCurWaiteDataTimes = 0;
  bool mExit = true, isWoken = false;

  Batch mFailBuffer;  // these are the worker's own
  Bytes mEncodeBuff;
  std::int64_t mTransformSize = 0;
  TranscodeCallBack mEncodeCallBack;
  TranscodeFinishCallBack mFinishCallBack;

  static inline std::atomic<int> busy = 0;
};
