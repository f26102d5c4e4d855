#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/karaoke/voice/decoded_blocks.hpp"
#include "client/net/ears.hpp"
#include "engine/sound/audio_source.hpp"

// Plays a voice that arrives in blocks, some three seconds behind its singer. Collects blocks by position in
// a window, and copies it into a looping clip of ten seconds, ahead of the playback position. Lost blocks are
// silent, so the rest stays in time.
//
// Positions count interleaved values of two channels since the sender began: two per sample.
class PlayAudioData : public LuaBehaviour, public Ears {
 public:
  // Blocks before the first copy, and before each later one.
  static constexpr int m_FirstWaiteTimes = 20, m_WaiteTimes = 10;
  static constexpr int m_MaxDataLength = 882'000;  // values per clip

  static PlayAudioData* Init();  // creates an object that outlasts scenes
  static std::vector<float> AudioDataToF16(const Bytes& pcmArr, int dataSize);

  void StartPlay(VoidCallBack onStartPlay);
  void StopPlay();  // plays out the clip. Thread-safe, as is PlayClipData
  void PlayClipData(const Bytes& pcmArr, int dataSize, int beginTime, int endTime);
  void OnSetVolume(Args args);
  std::int64_t PlayedSamples() const;  // position being heard, in the sender's samples

  void Wake() override;
  void Update() override;
  void OnDestroy() override { onEnd(); }

  VoidCallBack onEnd;  // stops the thread that feeds this player
  Ref<AudioSource> m_AudioSource;
  bool m_IsStart = false, m_PlayFinish = true;

 private:
  void RestartBuffering();
  bool AddBlock(const DecodedBlocks::Block& block);  // true after a copy or an overflow
  bool IsAnotherStream(std::int64_t begin, std::int64_t end);
  void SetAudioData();
  void Write(std::int64_t from, std::int64_t to, const float* values);  // null: silence
  void ClearPlayed();
  std::int64_t PlayedSinceUpdate() const;  // in values of the clip
  Routine playAudio();

  DecodedBlocks m_Datas;
  std::atomic<bool> m_Begin = false;
  std::vector<float> m_NowData;  // the window of received values
  std::int64_t m_NowBeginPos = -1, m_NowEndPos = -1;
  std::int64_t played = 0, cleared = 0;
  int m_SetDataTimes = 0;  // blocks in the window
  double lastCleanTime = 0, lastInTime = 0;
  bool isBehind = false;
  VoidCallBack m_OnStartPaly;
};
