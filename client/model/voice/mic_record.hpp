#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/model/voice/audio_transcode_thread.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/sound/slip.hpp"

// Captures a singer's voice: reads the first microphone 15 times a second, tells how loud each read was, and
// has every two of them encoded as one block. Positions count from the moment in which the device began,
// and go on while the game is in the background: what is sung afterwards keeps its place in the song.
class MicRecord : public LuaBehaviour {
 public:
  using OnEncodeBuffer = AudioTranscodeThread::TranscodeCallBack;
  static constexpr float msOnceTime = 1.0f / 15, msRescaleFactor = 32767;
  static constexpr int RECORD_TIME = 2;  // seconds that the device's clip holds

  static inline VoidCallBack whenLost;  // the device has gone in the middle

  static Maybe<MicRecord> Init();  // on an object of its own that outlasts scenes; none without a device

  // False while it records or begins to. onEncode runs on the worker's thread.
  bool StartRecord(VoidCallBack onMicStart, OnFloatChange onGetVolume, OnEncodeBuffer onEncode);
  void StopRecord();     // the last block still comes
  void StopAndSettle();  // it has come when this returns
  bool IsOpen() const { return mbStartRecord || beginning; }

  // Samples as 16-bit values into outData, from sample outPos on. Gives the bytes up to their end, or -1.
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
  void OpenAnew();
  void Skip(double seconds);  // that the device has not heard, or back, when it began with older ones
  void EncodeCallBack(const Bytes& buff, int length, int pos, int beginTime, int endTime);
  void EncodeFinishCallBack();

  Ref<AudioSource> mAudioSource;
  RoutineHandle beginning;
  std::vector<float> recordSamples;
  Bytes audioBuffer;
  int mLastRecordPos = 0, mTotalPcmSize = 0;  // samples: in the clip, and since the start
  double mLastRecordTime = 0;
  double missing = 0;        // seconds that have passed without samples, since the last that were skipped
  Slip lost;                 // of these, those that will not come: the device has stuttered
  double mPatienceEnds = 0;  // without samples until then, the device has gone
  bool wasAway = false;      // since the last read
  bool isLost = false;
  VoidCallBack mOnMicStart;
  OnFloatChange mOnGetVolume;
  OnEncodeBuffer mOnEncode;
  AudioTranscodeThread mEncodeTool{true};  // last, so that it ends first
};
