// The voice of a karaoke round: from the singer's microphone into packets, and from packets or a recording to
// playback and lane.
#include "client/karaoke/round/sing_controller.hpp"
#include "client/karaoke/voice/receive_audio_buffer.hpp"
#include "client/model/chat/chat_texts.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/voice/audio_tool.hpp"
#include "client/model/voice/mic_record.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/sound/sound_controller.hpp"

namespace {
constexpr float kTopLane = 5;
constexpr double kMicrophonePatience = 5, kRecordingPatience = 0.25, kSingersPatience = 20;
constexpr float kRelayPatience = 3, kTipSeconds = 3;
constexpr std::size_t kMostReadings = 1024;  // loudness of more than a minute
constexpr float kFarthestReading = 10;       // seconds from its packet
constexpr float kLargestStep = 1.5f;
constexpr float kAnyTime = std::numeric_limits<float>::infinity();

float SecondsOf(std::int64_t samples) { return static_cast<float>(samples) / AudioTool::kRate; }
}  // namespace

// The singer

void SingController::GuideSpecialOperation(Args pars) {
  SCRIPTED(SingController, GuideSpecialOperation, pars);
  constexpr int kSingNow = 1;
  if (pars.size() > 0 && pars[0].Is<int>() && pars.Get<int>(0) == kSingNow) OnGameStart({});
}

void SingController::OnGameStart(Args pars) {
  SCRIPTED(SingController, OnGameStart, pars);
  if (!IsLiveSinger() || !_loadFinish || _isfinish || _isBegin) return;
  if (_room->_micRecord && _room->_micRecord->IsOpen()) return;
  if (!StartMicrophone({this, &SingController::OnStartSing}, {this, &SingController::UpdateVolume}))
    return EndWithoutMicrophone();
  Run(WatchMicrophone());
}

Routine SingController::WatchMicrophone() {
  co_await Seconds(kMicrophonePatience);
  if (!_isBegin && !_isfinish) EndWithoutMicrophone();
}

void SingController::EndWithoutMicrophone() {
  StopRound();
  TopUI::Instance().ShowTip(Texts::kCannotHearYou, kTipSeconds);  // a dialog would close with the scene
  Room::GameEndReq(0);
}

void SingController::OnStartSing() {
  SCRIPTED(SingController, OnStartSing);
  if (_isfinish) return;
  if (singersHint) singersHint->SetActive(true);
  StartSongAt(_waitTime);
}

std::optional<float> SingController::WantedLoudness() const {
  constexpr float kReading = 0.1f;  // seconds; ignores readings begun before the note
  if (!_bmsData) return {};
  for (auto& note : _bmsData->Notes())
    if (musicTime() - kReading >= note.Time() && musicTime() <= note.FEnd())
      return MINI_VOLUME + MAX_VOLUME * static_cast<float>(note.Level() + 1) / kTopLane;
  return {};
}

void SingController::UpdateVolume(float volume) {
  SCRIPTED(SingController, UpdateVolume, volume);
  if (IsLiveSinger()) volume = microphoneCalibration.ScaleReading(volume, WantedLoudness());
  const float share = std::clamp((volume - MINI_VOLUME) / MAX_VOLUME, 0.0f, 1.0f);
  _voiceChanel = kTopLane * share;
  const Vector3 foot = _notePoses.at(0)->LocalPosition(), top = _notePoses.back()->LocalPosition();
  _volumePos->SetLocalPosition(foot + (top - foot) * share);
  if (!IsLiveSinger()) return;
  std::scoped_lock lock(mutex);
  _tempVoices.emplace(musicTime(), volume);
}

void SingController::PreparePacket(const std::shared_ptr<Packet>& packet) {
  packet->time = SecondsOf(packet->begin) + _adjustTime - _audioFixTime;
  {
    std::scoped_lock lock(mutex);
    for (auto [time, volume] : std::exchange(_tempVoices, {})) {
      auto reading = packet->voices.emplace_back(std::make_shared<Qm::FloatRecord>());
      reading->time = time;
      reading->value = volume;
    }
  }
  if (recorder) recorder->AddAudioRecord(musicTime(), packet);
}

// Listeners and replays

void SingController::StartReceiving() {
  if (receiver) receiver->StartReceive({this, &SingController::OnUdpAudioStartPlay});
}

void SingController::OnSingerQieHouTai(Args pars) {
  SCRIPTED(SingController, OnSingerQieHouTai, pars);
  if (_isSinger || _isfinish || !_lyric || !receiver) return;
  pars.Get<bool>(0) ? receiver->StopReceive() : StartReceiving();
}

void SingController::WaitUdp(Args pars) {
  SCRIPTED(SingController, WaitUdp, pars);
  if (_isBegin || _isfinish) return;
  if (_recvTimes == 0) _room->RegetUdpAddr();
  TimerManager::Instance().AddTimer(kRelayPatience, {this, &SingController::PlayWithoutVoice});
}

// Waits longer for a slow singer, but not if the relay does not answer.
void SingController::PlayWithoutVoice(Args pars) {
  SCRIPTED(SingController, PlayWithoutVoice, pars);
  if (_isBegin || _isfinish) return;
  const double waited = Time::Real() - openedAt;
  if (_room->hasReceive && waited < kSingersPatience)
    return TimerManager::Instance().AddTimer(kRelayPatience, {this, &SingController::PlayWithoutVoice});
  isWithoutVoice = true;
  TopUI::Instance().ShowTip(Helper::GetLanguage("sing_no_voice"), kTipSeconds);
  StartSongAt(_waitTime + static_cast<float>(Time::Real() - songBegan));
}

// Reads the song position at which late listeners join.
void SingController::ReadSongPosition(const Bytes& stream) {
  const float sung = Message::Read<Qm::CS_PacketSetSongReq>(stream)->sung;
  if (sung > 0) songBegan = Time::Real() - sung;  // older servers do not send it
}

void SingController::OnPacket(const Packet& packet) {
  // Ignores an anchor's talk while the stage is loading: it has no position in the song.
  if (!_isReplay && packet.time == 0 && packet.voices.empty()) return;
  {
    std::scoped_lock lock(mutex);
    _udpStartTime = packet.time - SecondsOf(packet.begin);
    for (auto& reading : packet.voices)
      if (_udpVoices.size() < kMostReadings && std::abs(reading->time - packet.time) < kFarthestReading)
        _udpVoices.emplace(reading->time, reading->value);
  }
  Feed(packet);
}

// The voice may begin with any packet: those before it were lost, or came while the song was loading.
void SingController::OnUdpAudioStartPlay() {
  SCRIPTED(SingController, OnUdpAudioStartPlay);
  if (_isfinish) return;
  std::unique_lock lock(mutex);
  const float time =
      _udpStartTime.value_or(_waitTime) + SecondsOf(receiver->Player()->PlayedSamples()) - ways.listenersLead;
  _udpVoices.erase(_udpVoices.begin(), _udpVoices.lower_bound(time));
  lock.unlock();
  if (!_isBegin || std::exchange(isWithoutVoice, false)) return StartSongAt(time);
  // After a gap the music resyncs to the voice, unless the singer's stream lost the time.
  if (!ways.hasVoice || std::abs(time - musicTime() - waited) > kLargestStep) return;
  _musicTime = _adjustTime = time;
  waited = 0;
  _beginTime = Time::Real();
  Run(PlayAudio());
}

std::optional<double> SingController::HeardVoiceTime() {
  if (!ways.hasVoice || IsLiveSinger() || isWithoutVoice || !receiver) return {};
  const auto player = receiver->Player();
  if (!player || !player->m_IsStart || !player->m_AudioSource->IsPlaying()) return {};
  std::scoped_lock lock(mutex);
  if (!_udpStartTime) return {};
  return *_udpStartTime + SecondsOf(player->PlayedSamples());
}

// Keeps the clock with the sound. After a stutter, a singer's music catches up; a listener's stays with the
// voice, and the lyrics wait for both.
void SingController::SyncMusic() {
  double heard = _adjustTime + Time::Real() - _beginTime;
  const auto song = SoundController::Instance->CurrentMusicAudio();
  const double music = song->IsPlaying() ? song->Time() - _audioFixTime : heard;
  if (const auto voice = HeardVoiceTime(); voice && std::abs(music - *voice) < kLargestStep) {
    const double late = voiceSlip.LastingGap(heard - *voice);
    _beginTime += late;
    waited += late;
    heard = *voice;
  }
  SoundController::Instance->ResyncSong(heard + _audioFixTime);
}

void SingController::UpdateLoudness() {
  std::unique_lock lock(mutex);
  const auto next = _udpVoices.upper_bound(musicTime());
  if (next == _udpVoices.begin()) return;
  const float volume = std::prev(next)->second;  // a slow frame skips several readings
  _udpVoices.erase(_udpVoices.begin(), next);
  lock.unlock();
  if (ways.hasVoice) UpdateVolume(volume);
}

void SingController::delayStartReplay(Args pars) {
  SCRIPTED(SingController, delayStartReplay, pars);
  Run(SetReplayData());
}

Routine SingController::SetReplayData() {
  SCRIPTED_ROUTINE(SingController, SetReplayData);
  for (AudioSource* source :
       {SoundController::Instance->MusicAudioOrigin(), SoundController::Instance->MusicAudioAccompany()})
    while (source->clip && source->clip->GetState() == AudioClip::State::Loading) co_await NextFrame();
  // Chunks that are decoded together count as one, so the player may need a few more.
  constexpr int kFirst = PlayAudioData::m_FirstWaiteTimes, kMost = 2 * kFirst;
  for (int fed = 1; fed <= kMost && !_isBegin && FeedRecordedVoice(kAnyTime); ++fed)
    co_await Seconds(fed < kFirst ? 0 : kRecordingPatience);
  co_await Seconds(kRecordingPatience);
  if (!_isBegin && !_isfinish) StartSongAt(_waitTime);  // listeners' recordings have no voice
}

bool SingController::FeedRecordedVoice(float until) {
  const auto chunk = recorder->GetAudioRecord(until);
  if (chunk && chunk->audio && IsValidPacket(*chunk->audio)) OnPacket(*chunk->audio);
  return chunk != nullptr;
}

// Network lag

void SingController::ShowSingersLag(int level) { singerDelay->SetSprite(Format("pic_wifi_s_{0}", level)); }
void SingController::ShowOwnLag(bool shown) { delayTip->SetActive(shown); }
