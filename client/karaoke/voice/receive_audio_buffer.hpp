#pragma once
#include "client/karaoke/voice/play_audio_data.hpp"
#include "client/model/voice/audio_transcode_thread.hpp"

// Takes the blocks of one voice, has them decoded, and gives them to a player of its own.
class ReceiveAudioBuffer : public Object {
 public:
  ReceiveAudioBuffer();
  ~ReceiveAudioBuffer() override;

  void StartReceive(VoidCallBack onStartPlay);
  void StopReceive();  // what the player holds is still heard
  void Silence();      // nothing is
  void ReceiveData(const Bytes& aacData, int length, int pos, int startTime, int endTime);  // any thread
  Maybe<PlayAudioData> Player() const { return _player.get(); }

 private:
  void DecodeCallBack(const Bytes& buff, int length, int pos, int beginTime, int endTime);
  void DecodeFinishCallBack();

  Ref<PlayAudioData> _player;
  AudioTranscodeThread _decodeThread{false};
};
