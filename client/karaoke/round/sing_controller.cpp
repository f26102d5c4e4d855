/*
 * Runs one player's side of a sung round, live or replayed, and keeps notes, lyrics and sound on
 * one clock. Wake settles the room, song and role; Start finds the song and waits for its files.
 * Chart, lyrics, vocal and accompaniment then load one after another, each callback asking for the
 * next. StartSing starts the clock, from which Update works out the song's time in each frame. As
 * the song can begin before its sound has loaded, both StartSing and the last callback may run
 * PlayAudio. Once `_isfinish` is set, files that arrive late are dropped.
 */
#include "client/karaoke/round/sing_controller.hpp"

#include "client/karaoke/voice/receive_audio_buffer.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/songs/sing_song_data.hpp"
#include "client/model/voice/mic_record.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/rooms/result/shown_round.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/assets/text_asset.hpp"
#include "engine/base/held.hpp"
#include "engine/base/time.hpp"
#include "engine/device/settings.hpp"

CLASS(SingController, VoiceController);
FIELDS(SingController, _volumePos, _notePfb, _notesContainer, delayTip, _notePoses, _countDowns, _rates,
       _progressBar, _lastLyric, _curLyric, _nextLyric, singerDelay, waitingTip, singersHint, MINI_VOLUME,
       MAX_VOLUME, _role);
FIELDS(SingController, _bmsData, _lyric, _curSongId, _lyricIndex, curbmsIndex, _hitNoteNum, _allNoteNum,
       _songLength, _waitTime, _speed, _voiceChanel, _audioFixTime, _isSinger, _isReplay, _isBegin, _isfinish,
       _loadFinish);
METHODS(SingController, LyricNum, musicTime, StopRound);

namespace {

enum SongFile { kChart, kLyrics, kVocal, kAccompaniment };  // order of SingSongData::Files
constexpr float kUsualOffset = 0.14f, kLeadIn = 3, kStartDelay = 0.1f, kVoicePatience = 3, kFeedAhead = 3;
constexpr float kTriesAgain = 5, kTipSeconds = 3;
constexpr int kSungToTheEnd = 100;

std::array<AudioSource*, 2> Sources() {
  return {SoundController::Instance->MusicAudioOrigin(), SoundController::Instance->MusicAudioAccompany()};
}

bool LacksFiles(int song) {
  return !Common::ResourceManager::NeedDownloadFiles(SingSongData::Files(song)).empty();
}

// Gives null if the asset is of another type.
template <class T>
std::shared_ptr<T> AssetAs(const Value& asset) {
  return std::dynamic_pointer_cast<T>(asset.To<std::shared_ptr<Asset>>());
}

}  // namespace

void SingController::Wake() {
  LuaBehaviour::Wake();
  MeasureNotesAndLyrics();
  if (ways.hasVoice) _audioFixTime = Settings::GetFloat("MusicOffset", kUsualOffset);
  if (!PrepareRound()) {
    // Makes Start and Update return at once. Nothing has been listened to yet at this point.
    _isfinish = true;
    return LogError("SingController: there is no round to sing");
  }
  Listen(MH_Room, MA_Start, {this, &SingController::OnGameStart});
  Listen(MH_Sing, MA_DownloadFinish, {this, &SingController::OnSingDownloadFinish});
  Listen(MH_Sing, MA_SingerQiehoutai, {this, &SingController::OnSingerQieHouTai});
  if (!ways.hasVoice) return;
  Listen(MH_Guide, MA_GuideSpecialOperation, {this, &SingController::GuideSpecialOperation});
  songBegan = Time::Real();
  if (!_isReplay) ListenToRoom();
  if (!_isReplay && !_isSinger) Listen<Qm::CS_PacketSetSongReq>({this, &SingController::ReadSongPosition});
  SoundController::Instance->StopBackground();
}

bool SingController::IsKtv() const { return _room->RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_KTV; }

// Finds out what is sung and by whom; false means there is nothing to sing. A replay takes the
// song from the current recorder, a live round from the head of the room's queue. Only live
// karaoke rounds get a new recorder.
bool SingController::PrepareRound() {
  auto& records = GameRecordManager::Instance();
  _isReplay = records.IsReplay();
  SetRoom(ShownRound::GetRoom());
  if (!_room) return false;
  if (_isReplay) {
    recorder = std::dynamic_pointer_cast<SingGameRecorder>(records.CurRecorder());
    if (!recorder) return false;
    _curSongId = recorder->ktvGameRecord->songId;
    receiver = std::make_shared<ReceiveAudioBuffer>();
    // A replay counts as sung by this player, so that Update ends it when the song is over.
    return _isSinger = true;
  }
  if (IsKtv() ? _room->Songs.empty() : _room->anchorSongList.empty()) return false;
  _room->RoomInfo->musicid = _curSongId = IsKtv() ? _room->Songs[0] : _room->anchorSongList[0]->musicid;
  _isSinger = SingerId() == RoleManager::Instance().UID();
  // An anchor's round is not recorded, so the recorder of an earlier round must not stay current.
  if (!IsKtv()) return records.SetRecorder(nullptr), true;

  recorder = std::make_shared<SingGameRecorder>();
  recorder->ktvGameRecord->songId = _curSongId;
  Qm::RoomInfoRecord& info = *recorder->roomInfo;
  info.date = static_cast<int>(Client::Instance().ServerTime());
  info.self = RoleManager::Instance().UID();
  // Copies, as the room changes until the recording is saved.
  info.roominfo = Message::Read<Qm::PacketRoomInfo>(_room->RoomInfo->Encode());
  for (auto& slot : _room->Players) info.players.push_back(Message::Read<Room::Slot>(slot->Encode()));
  records.SetRecorder(recorder);
  return true;
}

void SingController::Start() {
  if (_isfinish) return;
  if (ways.hasVoice && !_isReplay) StartDelayCheck();
  auto song = MusicManager::Instance().GetSingSongData(_curSongId);
  if (!song) return AbortRound(Format("song {0} is not in the catalogue", _curSongId));
  _songLength = static_cast<float>(song->Time());
  openedAt = Time::Real();
  AwaitFiles();
}

void SingController::AwaitFiles() {
  if (_isfinish) return;
  if (LacksFiles(_curSongId)) _room->CheckDownloadSong();  // retries failed downloads
  // Checked again, because CheckDownloadSong may have changed what is missing or what is being
  // fetched. The controller waits only if the room is downloading this very song; otherwise
  // LoadSong goes on, or deals with the lack.
  waitsForFiles = LacksFiles(_curSongId) && _room->downloadSong == _curSongId;
  if (!waitsForFiles) LoadSong();
}

void SingController::BeforeDestroy() { SCRIPTED(SingController, BeforeDestroy); }

void SingController::OnDestroy() {
  // Guarded, so that an error in a script does not prevent the cleanup below.
  RunGuarded("SingController.BeforeDestroy", [&] { BeforeDestroy(); });
  StopListening();
  if (!_isfinish) StopRound();
  VoiceController::OnDestroy();
}

// Also runs from OnDestroy, when parts of the scene may be gone, hence the checks for null.
// `_isfinish` is set first, so that Update and pending loads stop working on the round.
void SingController::StopRound() {
  _isfinish = true;
  if (IsLiveSinger()) microphoneCalibration.Save();
  StopMicrophone();
  if (IsLiveSinger() && _room->_micRecord) _room->_micRecord->StopRecord();  // a script may have started it
  if (receiver) receiver->Silence();
  if (waitingTip) waitingTip->SetActive(false);
  if (!SoundController::Instance) return;
  for (AudioSource* source : Sources()) {
    if (!source) continue;
    source->Stop();
    // PlayAudio may still be waiting for the song to begin. It leaves its wait once `_isfinish` is
    // set, and then skips sources without a clip, so nothing sounds after the end.
    source->clip = nullptr;
  }
}

// The song's files

void SingController::OnSingDownloadFinish(Args pars) {
  SCRIPTED(SingController, OnSingDownloadFinish, pars);
  // The exchange lets one notice start the loading. Repeated ones, and those that come when
  // nothing is awaited, do nothing.
  if (std::exchange(waitsForFiles, false)) LoadSong();
}

void SingController::LoadSong() {
  if (LacksFiles(_curSongId)) {
    // The singer cannot go on without the files, so the round ends. A listener is told and tries
    // again after kTriesAgain, as the files may still come.
    if (_isSinger) return AbortRound("the song's files have not come");
    TopUI::Instance().ShowTip(Helper::GetLanguage("sing_no_song_yet"), kTipSeconds);
    // The controller may be destroyed before the timer fires, so the callback holds a Ref and
    // checks it.
    return TimerManager::Instance().AddTimer(kTriesAgain, [self = Ref(this)](Args) {
      if (self) self->AwaitFiles();
    });
  }
  Load(kChart, "TextAsset", &SingController::LoadBmsCallBack);
}

// Loads one of the song's files and hands it to `then`, unless the round has ended meanwhile. An
// exception from `then`, such as one from parsing, ends the round just as an unreadable file does,
// with the path in the log.
void SingController::Load(int file, const char* type, void (SingController::*then)(Value)) {
  const std::string path = SingSongData::Files(_curSongId).at(file);
  Common::ResourceLoader::LoadAsync(path, type, [self = Ref(this), then, path](Value asset) {
    if (!self || self->_isfinish) return;
    try {
      if (asset.IsNone()) throw std::runtime_error("it cannot be read");
      (self.get()->*then)(asset);
    } catch (const std::exception& error) {
      self->AbortRound(path + ": " + error.what());
    }
  });
}

// Ends this player's round; the room goes on.
void SingController::AbortRound(const std::string& why) {
  if (_isfinish) return;
  LogInfo("SingController: " + why);
  StopRound();
  TopUI::Instance().ShowTip(Helper::GetLanguage("sing_no_song"), kTipSeconds);
  // The live singer's request ends the round for the room, with 0 in place of kSungToTheEnd. A
  // listener or a replay just stops.
  if (IsLiveSinger()) Room::GameEndReq(0);
}

void SingController::LoadBmsCallBack(Value text) {
  SCRIPTED(SingController, LoadBmsCallBack, text);
  _bmsData = BmsData::Parse(Held(AssetAs<TextAsset>(text))->text);
  // The next callback needs the start of note 0, so a chart without notes must not get that far.
  if (_bmsData->Notes().empty() || _bmsData->Bpm() <= 0) return AbortRound("the chart is empty");
  Load(kLyrics, "TextAsset", &SingController::LoadLyricCallBack);
}

void SingController::LoadLyricCallBack(Value text) {
  SCRIPTED(SingController, LoadLyricCallBack, text);
  _lyric = Lyric::Parse(Held(AssetAs<TextAsset>(text))->text);
  // A mismatch is only logged, and the song is still played.
  if (ways.hasVoice && _lyric->WordsCount() != std::ssize(_bmsData->Notes()))
    LogError("The BMS notes count is different with Lyric words count!!");
  // The distance the notes move per second: a note 60 wide that lasts 0.25 s gives 240.
  _speed = static_cast<float>(_noteWidth) / _bmsData->ShotDuration();
  // Leaves at least kLeadIn before the first note. If that note starts at 1, this is 1 - 3 = -2, a
  // time before the song's beginning; if it starts at 5, it is 0.
  _waitTime = std::min(NoteStart(0) - kLeadIn, 0.0f);
  DrawNotes();
  _notesContainer->SetLocalPosition({_containerStartX + _speed * kLeadIn, 0, 0});
  PrepareDance();
  Load(kVocal, "AudioClip", &SingController::LoadMoAudioCallBack);
  if (!IsLiveSinger()) StartReceiving();
  if (!_isSinger) TimerManager::Instance().AddTimer(kVoicePatience, {this, &SingController::WaitUdp});
  ClientMsgDispatcher::Instance().Dispatch(MH_Sing, MA_Refresh, {});
}

void SingController::LoadMoAudioCallBack(Value clip) {
  SCRIPTED(SingController, LoadMoAudioCallBack, clip);
  SoundController::Instance->MusicAudioOrigin()->clip = AssetAs<AudioClip>(clip);
  Load(kAccompaniment, "AudioClip", &SingController::LoadMaAudioCallBack);
}

void SingController::LoadMaAudioCallBack(Value clip) {
  SCRIPTED(SingController, LoadMaAudioCallBack, clip);
  LogInfo("load finish");
  // Must be set before PlayAudio runs, which returns at once without it. A replay then starts a
  // frame later, a song already under way gets its sound, and a live singer starts after a short
  // delay unless the guide holds them. A listener goes on waiting for the start of the round.
  _loadFinish = true;
  SoundController::Instance->MusicAudioAccompany()->clip = AssetAs<AudioClip>(clip);
  auto& timers = TimerManager::Instance();
  if (_isReplay)
    timers.AddFarmeTimer(1, {this, &SingController::delayStartReplay});
  else if (_isBegin)
    Run(PlayAudio());
  else if (_isSinger && !(ways.hasVoice && GuideManager::Instance().IsForceGuiding()))
    timers.AddTimer(kStartDelay, {this, &SingController::OnGameStart});
}

// The clock

void SingController::StartSongAt(float time) {
  // `_adjustTime` is the song's time at the moment `_beginTime`, which StartSing sets. Starting at
  // -2, the song's time is 3 after five seconds.
  _musicTime = _adjustTime = time;
  waited = 0;
  StartSing();
}

void SingController::StartSing() {
  SCRIPTED(SingController, StartSing);
  LogInfo(Format("StartSing _musicTime : {0}", musicTime()));
  _beginTime = Time::Real();
  _isBegin = true;
  if (waitingTip) waitingTip->SetActive(false);
  Run(PlayAudio());
  LogInfo("StartSing 2 ");
  // The song may start in the middle, so the place in the lyrics is looked up before they are
  // drawn.
  FindPlaceInSong();
  LogInfo(Format("_lyricIndex : {0}", _lyricIndex));
  DrawLyric();
  if (CameraControl::Instance) CameraControl::Instance->PlayBeginning();
}

// Starts both sources at the song's present time. It waits until their clips have loaded and the
// time is no longer negative. Meanwhile the clock runs on.
Routine SingController::PlayAudio() {
  SCRIPTED_ROUTINE(SingController, PlayAudio);
  if (!_loadFinish) co_return;
  LogInfo(Format("PlayAudio 1 _musicTime:{0}", musicTime()));
  auto isLoading = [](AudioSource* source) {
    return source->clip && source->clip->GetState() == AudioClip::State::Loading;
  };
  while (std::ranges::any_of(Sources(), isLoading)) co_await NextFrame();
  LogInfo(Format("PlayAudio 2 _musicTime:{0}", musicTime()));
  while (musicTime() < 0 && !_isfinish) co_await NextFrame();
  // Read after the waits, so time spent loading is skipped and not added as a delay. At a song
  // time of 10 with an offset of 0.14, the sound starts at 10.14.
  const float place = musicTime() + _audioFixTime;
  for (AudioSource* source : Sources()) {
    source->Stop();
    if (!source->clip || place >= source->clip->Length()) continue;  // it is over, and would begin again
    source->SetTime(place);
    source->Play();
  }
}

void SingController::Update() {
  if (!_isBegin || _isfinish) return;
  SyncMusic();
  // Worked out from the start instead of adding up frames, so errors do not pile up. The
  // subtraction comes before the cast, as a large clock reading would lose precision in a float.
  _musicTime = _adjustTime + static_cast<float>(Time::Real() - _beginTime);
  MoveNoteStrip();
  StartDance();
  _progressBar->SetValue(_songLength > 0 ? musicTime() / _songLength : 0);
  // Only the singer's side ends the round by the clock. With a length of 200 and a tail of 3, it
  // ends once the time passes 203.
  if (_isSinger && musicTime() > _songLength + ways.tail) return Finish();
  UpdateLoudness();
  while (_isReplay && FeedRecordedVoice(musicTime() + kFeedAhead)) continue;
  CheckCountDown();
  CheckLyric();
  CheckNoteHit();
  _curLyric->UpdateLyric(musicTime());
  UpdateMouth();
}

void SingController::Finish() {
  // Comes first: with `_isfinish` set, the next Update cannot end the round a second time.
  StopRound();
  if (_isReplay)
    Qm::UIManager::OpenWindow("DanceResultWindow", {recorder->ktvGameRecord->results, 0});
  else
    Room::GameEndReq(kSungToTheEnd);
}

void SingController::OnPause(bool paused) {
  if (!ways.hasVoice || _isfinish || !_lyric) return;
  if (_isReplay) {  // sound pauses, so the clock does, too
    // Moves the start by the length of the pause. With a start at 60, a pause at 100 and a return
    // at 130, the start becomes 90, and the song's time is 40 before and after. The check for
    // `pauseTime` ignores a return without a pause.
    if (!paused && pauseTime > 0) _beginTime += Time::Real() - pauseTime;
    pauseTime = paused ? Time::Real() : 0;
    return;
  }
  if (!_isSinger) OnSingerQieHouTai({paused});
  if (paused || !_isBegin) return;
  // In a live round the clock runs on during the pause. PlayAudio reads `_musicTime`, so it is
  // brought up to date first, and the sound rejoins the song where it is now.
  _musicTime = _adjustTime + static_cast<float>(Time::Real() - _beginTime);
  Run(PlayAudio());
}
