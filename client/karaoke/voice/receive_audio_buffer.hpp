#pragma once
#include "client/karaoke/voice/play_audio_data.hpp"
#include "client/model/voice/audio_transcode_thread.hpp"

// Decodes the blocks of one voice on a thread, and passes them to its own player.
class ReceiveAudioBuffer : public Object {
 public:
  ReceiveAudioBuffer();
  ~ReceiveAudioBuffer() override;

  void StartReceive(VoidCallBack onStartPlay);
  void StopReceive();  // plays out buffered sound
  void Silence();      // stops at once
  void ReceiveData(const Bytes& aacData, int length, int pos, int startTime, int endTime);  // thread-safe
  Maybe<PlayAudioData> Player() const { return _player.get(); }

 private:
  void DecodeCallBack(const Bytes& buff, int length, int pos, int beginTime, int endTime);
  void DecodeFinishCallBack();

  Ref<PlayAudioData> _player;
  AudioTranscodeThread _decodeThread{false};
};
