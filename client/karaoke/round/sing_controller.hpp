#pragma once
#include "client/karaoke/round/sing_lyric.hpp"
#include "client/karaoke/round/sing_note.hpp"
#include "client/karaoke/voice/microphone_calibration.hpp"
#include "client/karaoke/voice/voice_controller.hpp"
#include "engine/base/held.hpp"
#include "engine/sound/clock_drift.hpp"

class ProgressBar;
class Role;
class SingGameRecorder;

// One karaoke round, for its singer, a listener or a replay. The singer's clock starts with the microphone;
// the others' with the first voice received, at the time when it was sung, or after a timeout. Loudness
// selects the voice's lane, and each line is rated by the cells of its notes that were hit. Widgets:
// content/ui/karaoke/controller.tmpl.
class SingController : public VoiceController {
 public:
  // From the template
  Ref<Node> _volumePos, _notePfb, _notesContainer, delayTip;
  std::vector<Ref<Node>> _notePoses;  // bottom of the scale, four lanes, top
  std::vector<Ref<Node>> _countDowns, _rates;
  Ref<ProgressBar> _progressBar;
  Ref<SingLyric> _lastLyric, _curLyric, _nextLyric;  // reused in rotation
  Ref<Sprite> singerDelay;
  Ref<Node> waitingTip;                     // shown until the clock runs
  Ref<Node> singersHint;                    // shown until the first line
  float MINI_VOLUME = 0, MAX_VOLUME = 300;  // loudness at the scale's bottom, and its range

  int LyricNum() const { return _lyric ? _lyric->Line() : 0; }
  float musicTime() const { return _musicTime; }
  void StopRound();  // ends the round here: stops microphone, voice and music

  // Lifetime, the song's files and the clock: sing_controller.cpp
  void Wake() override;
  void Start() override;
  void Update() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;
  void BeforeDestroy();
  void OnSingDownloadFinish(Args pars);
  void LoadBmsCallBack(Value text);
  void LoadLyricCallBack(Value text);
  void LoadMoAudioCallBack(Value clip);
  void LoadMaAudioCallBack(Value clip);
  void StartSing();
  Routine PlayAudio();

  // The voice, from the microphone, the room or the recording: sing_voice.cpp
  virtual void OnGameStart(Args pars);
  void GuideSpecialOperation(Args pars);
  void OnStartSing();
  void OnUdpAudioStartPlay();
  void UpdateVolume(float volume);
  void WaitUdp(Args pars);
  void PlayWithoutVoice(Args pars);  // starts the music if no voice arrives
  void OnSingerQieHouTai(Args pars);
  void delayStartReplay(Args pars);
  Routine SetReplayData();

  // Notes, lyrics and singer's avatar: sing_stage.cpp
  void InitDrawNotes();
  void DrawNotes();
  void CheckNeedShowNotes(float x);
  void CheckCountDown();
  void CheckNoteHit();
  void DrawLyric();
  void SetLyricData(SingLyric* display, int index);
  void CheckLyric();
  void ShowScoreRate();
  void UpdateMouth();

  Held<BmsData> _bmsData;
  Held<Lyric> _lyric;
  Ref<Role> _role;
  int _curSongId = 0, _lyricIndex = -1, curbmsIndex = -1, _hitNoteNum = 0, _allNoteNum = 0;
  float _songLength = 0, _waitTime = 3, _speed = 0, _voiceChanel = 0, _audioFixTime = 0;
  bool _isSinger = false, _isReplay = false, _isBegin = false, _isfinish = false, _loadFinish = false;

 protected:
  // Options in which SingGame differs.
  struct Options {
    bool hasVoice = true;  // sends and shows the voice; handles pauses and the guide
    float tail = 3;        // seconds between the song's end and the round's
    float listenersLead = 0;
  };
  Options ways;

 private:
  bool PrepareRound();
  void AwaitFiles();
  void LoadSong();
  void Load(int file, const char* type, void (SingController::*then)(Value));
  void AbortRound(const std::string& why);
  void StartSongAt(float time);
  void Finish();
  bool IsKtv() const;
  bool IsLiveSinger() const { return _isSinger && !_isReplay; }

  void ReadSongPosition(const Bytes& stream);
  void StartReceiving();
  std::optional<double> HeardVoiceTime();  // song time of the voice, seconds
  void SyncMusic();
  Routine WatchMicrophone();
  void EndWithoutMicrophone();
  std::optional<float> WantedLoudness() const;  // loudness that the current note needs
  bool FeedRecordedVoice(float until);          // plays one chunk; false if none is due
  void UpdateLoudness();
  void PreparePacket(const std::shared_ptr<Packet>& packet) override;
  void OnPacket(const Packet& packet) override;
  void ShowSingersLag(int level) override;
  void ShowOwnLag(bool shown) override;

  void MeasureNotesAndLyrics();
  void FindPlaceInSong();
  void MoveNoteStrip();
  void ScrollLyrics();
  float NoteStart(int note) const;  // infinity if not in the chart
  float NoteEnd(int note) const;
  float LineEnd() const;  // end of the current line
  Maybe<Role> Singer();
  void PrepareDance();
  void StartDance();

  Held<SingGameRecorder> recorder;
  MicrophoneCalibration microphoneCalibration;
  bool waitsForFiles = false, _startDance = false, _showScore = false, _countDownFinish = false;
  bool isWithoutVoice = false;
  double openedAt = 0, songBegan = 0, _beginTime = 0, pauseTime = 0;
  ClockDrift voiceSlip;
  double waited = 0;  // seconds that a listener's clock has waited for the voice
  std::atomic<float> _musicTime = 0, _adjustTime = 0;  // song time: now; at _beginTime

  std::deque<Ref<SingNote>> _singNotes, _singNotes2;  // not yet judged; not yet out of sight
  Vector3 _lyricCenterPos{0};
  float _containerStartX = 0, _lyricRadius = 0, _rollAngle = 0;
  int _noteWidth = 0;
  bool _isRolling = false;

  std::mutex mutex;                                // guards the members below
  std::map<float, float> _tempVoices, _udpVoices;  // loudness by music time: to send, to show
  std::optional<float> _udpStartTime;              // music time of the voice's sample 0
};
