#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/model/voice/audio_transcode_thread.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/sound/clock_drift.hpp"

// Captures a singer's voice: reads the first microphone 15 times a second, reports the volume of each read,
// and encodes every two reads as one block. Positions count from the device's start, and continue while the
// game is in the background, so that later singing stays in sync with the song.
class MicRecord : public LuaBehaviour {
 public:
  using OnEncodeBuffer = AudioTranscodeThread::TranscodeCallBack;
  static constexpr float msOnceTime = 1.0f / 15, msRescaleFactor = 32767;
  static constexpr int RECORD_TIME = 2;  // seconds that the device's clip holds

  static inline VoidCallBack whenLost;  // called when the device is lost while recording

  static Maybe<MicRecord> Init();  // on an object of its own that outlasts scenes; none without a device

  // False if recording or starting, or without a device. onEncode runs on the worker's thread.
  bool StartRecord(VoidCallBack onMicStart, OnFloatChange onGetVolume, OnEncodeBuffer onEncode);
  void StopRecord();     // the last block still comes
  void StopAndSettle();  // waits for the last block
  bool IsOpen() const { return mbStartRecord || beginning; }

  // Writes samples as 16-bit values to outData from sample outPos on. Returns the end in bytes, or -1.
  static int GetClipData(const std::vector<float>& samples, int pos, int length, Bytes& outData, int outPos,
                         float& volume);

  void Update() override;
  void OnPause(bool) override;
  void OnDestroy() override;

  std::vector<std::string> mMicArray;
  bool mbReady = false, mbStartRecord = false;
  std::atomic<bool> mbRecordFinish = false;

 private:
  Routine CheckIfBegin();
  bool OpenDevice();
  void ReopenDevice();
  void Skip(double seconds);  // skips missing seconds; negative if the device began with older samples
  void EncodeCallBack(const Bytes& buff, int length, int pos, int beginTime, int endTime);
  void EncodeFinishCallBack();

  Ref<AudioSource> mAudioSource;
  RoutineHandle beginning;
  std::vector<float> recordSamples;
  Bytes audioBuffer;
  int mLastRecordPos = 0, mTotalPcmSize = 0;  // samples: in the clip, and since the start
  double mLastRecordTime = 0;
  double missing = 0;        // seconds without samples since the last skip
  ClockDrift lost;           // the part of `missing` that is lost: the device stuttered
  double mPatienceEnds = 0;  // without samples until then, the device is lost
  bool wasAway = false;      // paused, or device reopened, since the last read
  bool isLost = false;
  VoidCallBack mOnMicStart;
  OnFloatChange mOnGetVolume;
  OnEncodeBuffer mOnEncode;
  AudioTranscodeThread mEncodeTool{true};  // last, so that it ends first
};
