#pragma once
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "engine/base/callback.hpp"

// A worker thread that encodes or decodes one voice stream. Chunks are placed by position, so they may be
// duplicated or lost; each wake-up processes all pending data as one batch. Callbacks run on the worker's
// thread, so they must not be scripts.
class AudioTranscodeThread : public Object {
 public:
  // Called with the bytes and their number, their position in the output, and the samples that they cover.
  using TranscodeCallBack = Callback<void(const Bytes&, int length, int pos, int begin, int end)>;
  using TranscodeFinishCallBack = Callback<void()>;

  explicit AudioTranscodeThread(bool isEncode);
  ~AudioTranscodeThread() override;

  void Start(TranscodeCallBack callBack, TranscodeFinishCallBack finish);  // waits for an earlier run to end
  void AppendData(const Bytes& data, int size, int pos, int beginTime, int endTime);  // from any thread
  void Discard();  // drops pending data; the next chunk starts a batch
  void Close();    // pending data is still delivered
  void Join();     // closes and waits: no callback runs afterwards
  static void Log(std::string info);

  // With a manual clock: blocks until all workers are idle.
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

  std::mutex mBufferLock;  // guards the members up to the blank line
  std::condition_variable mHaveDataEvent;
  Batch mMainBuffer;
  std::int64_t mBenginPos = -1;  // position of the batch's first byte
  int mCurWaiteDataTimes = 0;
  bool mExit = true, isWoken = false;

  Batch mFailBuffer;  // this and the next members: only the worker uses them
  Bytes mEncodeBuff;
  std::int64_t mTransformSize = 0;
  TranscodeCallBack mEncodeCallBack;
  TranscodeFinishCallBack mFinishCallBack;

  static inline std::atomic<int> busy = 0;
};
