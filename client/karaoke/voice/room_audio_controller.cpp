// A room's voice between songs, for anchors to talk to their audience. Driven by scripts; reports lag to
// windows by local events.
#include "client/karaoke/voice/receive_audio_buffer.hpp"
#include "client/karaoke/voice/voice_controller.hpp"
#include "client/model/rooms/room.hpp"

class RoomAudioController : public VoiceController {
 public:
  void StartSing();
  void StopSing();
  void StartRecive();
  void StopRecive();
  void OnStartSing();
  void OnUdpAudioStartPlay();
  void UpdateVolume(float volume);
  void MusicStart(Args args);

  void Wake() override;
  void OnDestroy() override;

  bool _isSing = false, _isReceive = false;

 private:
  static void Raise(MsgAction action, Args pars = {}) {
    ClientMsgDispatcher::Instance().Dispatch(MH_Sing, action, pars);
  }
  // Level 0 takes the sign away: ShowSingerDelay raises the level first and 0 two seconds later.
  void ShowSingersLag(int level) override { Raise(MA_SingSingerKa, {level}); }
  void ShowOwnLag(bool shown) override { Raise(MA_SingSelfKa, {shown}); }
};

CLASS(RoomAudioController, VoiceController);
FIELDS(RoomAudioController, _isSing, _isReceive);
FIELDS(Room, roomAudioController);
MAY_BE_NONE(Room, roomAudioController);

void RoomAudioController::Wake() {
  LuaBehaviour::Wake();
  // The room comes first, because packets may arrive as soon as ListenToRoom has run, and Feed
  // needs the receiver that SetRoom fetches.
  SetRoom(Room::CurrentRoom());
  ListenToRoom();
  Listen(MH_Sing, MA_SingMusicStart, {this, &RoomAudioController::MusicStart});
}

void RoomAudioController::OnDestroy() {
  // Must run before the base method, which drops `receiver`; StopRecive would then find nothing to
  // stop.
  if (_isReceive) StopRecive();
  VoiceController::OnDestroy();
}

void RoomAudioController::StartSing() {
  SCRIPTED(RoomAudioController, StartSing);
  if (_isSing) return;
  // Stays false if there is no room or recorder, or if recording fails, so a later call tries
  // again.
  _isSing =
      StartMicrophone({this, &RoomAudioController::OnStartSing}, {this, &RoomAudioController::UpdateVolume});
  // Starting again replaces the running check, so singing and receiving together still send one
  // series of probes. Neither StopSing nor StopRecive ends it.
  StartDelayCheck();
}

void RoomAudioController::StopSing() {
  SCRIPTED(RoomAudioController, StopSing);
  StopMicrophone();
  _isSing = false;
}

void RoomAudioController::StartRecive() {
  SCRIPTED(RoomAudioController, StartRecive);
  // The receiver is tested first, so that _isReceive is not set when nothing was started. A
  // repeated call changes nothing.
  if (!receiver || std::exchange(_isReceive, true)) return;
  receiver->StartReceive({this, &RoomAudioController::OnUdpAudioStartPlay});
  StartDelayCheck();
}

void RoomAudioController::StopRecive() {
  SCRIPTED(RoomAudioController, StopRecive);
  if (receiver) receiver->StopReceive();
  _isReceive = false;
}

void RoomAudioController::OnStartSing() {
  SCRIPTED(RoomAudioController, OnStartSing);
  Raise(MA_SingStart);
}

void RoomAudioController::OnUdpAudioStartPlay() {
  SCRIPTED(RoomAudioController, OnUdpAudioStartPlay);
  Raise(MA_SingUdpStartPlay);
}

// Loudness from the microphone arrives here, but beyond the SCRIPTED call nothing is done with it.
void RoomAudioController::UpdateVolume(float volume) { SCRIPTED(RoomAudioController, UpdateVolume, volume); }
void RoomAudioController::MusicStart(Args args) { SCRIPTED(RoomAudioController, MusicStart, args); }
