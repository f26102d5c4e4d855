/*
 * Joins a decoding thread to a player: ReceiveData queues compressed blocks, DecodeCallBack hands
 * the decoded ones to PlayClipData, and the thread's end reaches StopPlay through
 * DecodeFinishCallBack. Both callbacks use _player on the thread, so the thread is joined before
 * the player goes.
 */
#include "client/karaoke/voice/receive_audio_buffer.hpp"

#include "client/model/voice/audio_tool.hpp"

RECORD(ReceiveAudioBuffer);
METHODS(ReceiveAudioBuffer, ReceiveData, Player, Silence);

ReceiveAudioBuffer::ReceiveAudioBuffer() : _player(PlayAudioData::Init()) {
  // The player can be destroyed first. Its OnDestroy then waits here for the thread, whose
  // callbacks would otherwise reach a dead player.
  _player->onEnd = [self = Ref(this)] {
    if (self) self->_decodeThread.Join();
  };
}

ReceiveAudioBuffer::~ReceiveAudioBuffer() {
  _decodeThread.Join();
  if (_player) Destroy(_player->node);
}

void ReceiveAudioBuffer::StartReceive(VoidCallBack onStartPlay) {
  SCRIPTED(ReceiveAudioBuffer, StartReceive, onStartPlay);
  AudioTool::LogOnMainThread("ReceiveAudioBuffer::StartReceive");
  _decodeThread.Join();  // else an earlier run's end stops this one
  _player->StartPlay(onStartPlay);
  _decodeThread.Start({this, &ReceiveAudioBuffer::DecodeCallBack},
                      {this, &ReceiveAudioBuffer::DecodeFinishCallBack});
}

void ReceiveAudioBuffer::StopReceive() {
  SCRIPTED(ReceiveAudioBuffer, StopReceive);
  AudioTool::LogOnMainThread("ReceiveAudioBuffer::StopReceive");
  // Does not wait for the thread; StartReceive, Silence and the destructor do.
  _decodeThread.Close();
}

void ReceiveAudioBuffer::Silence() {
  StopReceive();
  // Stopping the source makes sense only once no more blocks can follow.
  _decodeThread.Join();
  if (_player && _player->m_AudioSource) _player->m_AudioSource->Stop();
}

void ReceiveAudioBuffer::ReceiveData(const Bytes& aacData, int length, int pos, int startTime, int endTime) {
  _decodeThread.AppendData(aacData, length, pos, startTime, endTime);
}

void ReceiveAudioBuffer::DecodeCallBack(const Bytes& buff, int length, int, int beginTime, int endTime) {
  _player->PlayClipData(buff, length, beginTime, endTime);
}

void ReceiveAudioBuffer::DecodeFinishCallBack() {
  _player->StopPlay();
  AudioTool::LogOnMainThread("decode finish!");
}
