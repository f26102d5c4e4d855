#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"
#include "client/model/songs/notes.hpp"
#include "client/net/ears.hpp"
#include "engine/base/held.hpp"

class AudioClip;
class Button;
class DanceAnimator;
class DanceController;
class DanceRankInfo;
class DanceRankInfoTeam;
class DanceSongData;
class EffectTarget;
class Grid;
class Label;
class ProgressBar;
class Role;
class Room;
class SceneController;
class SongInfoItem;
class Toggle;
class TweenAlpha;
class TweenPosition;
namespace Qm {
struct DanceIntIntRecords;
struct DanceIntIntIntRecords;
}  // namespace Qm

// One dance match: the music's clock, the dancers on the stage, and all of the screen but the notes, which
// are its DanceController's. Each mode derives its own. The scripts of content/scripts/rhythm set it up,
// start it, keep its ranking and end it; content/ui/rhythm/match.tmpl holds its widgets.
class DanceGame : public LuaBehaviour, public Ears {
 public:
  using Results = std::vector<std::shared_ptr<Qm::PacketRecord>>;
  enum TeamMode { kAlone = 0, kTeams = 1, kCouples = 2, kGuildBattle = 4 };
  enum class Action { Missed = 1, ShowTimeOk, ShowTimeFailed, Combo, Expression, SameNotes };  // as recorded
  static constexpr int kFinalShowTime = 999;

  // From the template
  Ref<Node> m_Spirt3, m_Spirt2, m_Spirt1, m_Ready, m_Go;
  Ref<Button> m_Back, _replayBack;
  Ref<SongInfoItem> m_SongInfo;
  Ref<Grid> m_RankGridSingle, m_RankGridTeamRed, m_RankGridTeamBlue, m_RankGridCouple;
  Ref<Node> m_RankTeam, m_ScoreCouple;
  Ref<Node> m_RankItem, m_TeamRankItemRed, m_TeamRankItemBlue, m_RankItemCouple;  // row templates
  Ref<ProgressBar> m_TeamScoreBar;
  std::vector<Ref<Node>> m_Scores;  // words for grades, by DanceScore
  Ref<Label> m_Combo, m_labWatchCount, m_ScoreCoupleRed, m_ScoreCoupleBlue, m_FinishCountDownLable;
  Ref<Toggle> m_HideScene, m_FixCamera;
  Ref<Grid> m_ArrowGrid;  // buttons of a live match
  std::vector<Ref<TweenPosition>> _tweenPosArr;
  Ref<TweenAlpha> m_ShowTime;  // banner of a show time
  Ref<EffectTarget> m_AllComboEffect, m_TeamScoreBarEffect;
  Ref<DanceController> m_Controller;
  Ref<Node> m_Expressions;
  std::vector<Ref<Button>> m_btnExpresssions;

  // Set up by scripts
  Held<Room> mRoom;  // none in the note tester
  Held<DanceSongData> m_SongData;
  Held<AudioClip> m_AudioClip;
  bool m_IsReplay = false, m_IsTestGame = false;
  int m_TeamMode = kAlone;
  Qm::TEAMIDX m_FirstTeam = Qm::TEAMIDX::TEAM_RED;
  std::map<int, int> m_SlotSn;  // the dancers by their slots; 0 for an empty one
  std::map<int, Ref<Role>> m_Roles;
  std::map<int, std::shared_ptr<RoleData>> m_RoleDatas;
  std::map<int, int> m_RoleScores;
  std::map<int, bool> m_RoleOffline;
  std::vector<Ref<DanceRankInfo>> m_RankList;
  std::vector<Ref<DanceRankInfoTeam>> m_RankListTeamRed, m_RankListTeamBlue;
  int m_RedScore = 0, m_BlueScore = 0;
  float opentime = 0;  // seconds before the count-down; in the bubble mode, before the music

  // The clock
  bool m_IsReady = false, m_IsStart = false;  // waiting for m_StartTime; music runs
  double m_StartTime = 0, m_LastTime = 0;     // by Time::Real
  float m_MusicTime = 0;                      // position in the song that the player hears, in seconds
  float m_MusicOffset = 0, m_LeftTime = 0;

  Qm::GAMEMODE m_GameMode = Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC;
  bool m_isGuide = false, m_isNewBee = false;
  int m_MyUserSn = 0;  // in a playback, the recorded player
  Gender m_MyGender = Gender::None;
  std::vector<Qm::PANJUNG> m_TepScores;   // judgements not sent yet
  std::map<int, double> m_LastMissTimes;  // by dancer

  // Show times
  float m_ShowtimeTime = 9, lastShowTime = 0;
  bool inShowTime = false, isLastShowTime = false;
  int showtimenum = 0;  // key of the latest show time
  std::map<int, std::map<int, bool>> playershowtime;
  std::map<int, std::map<Qm::TEAMIDX, bool>> teamshowtime;
  Ref<EffectTarget> m_ShowTimeEffec;

  // Couples
  Ref<EffectTarget> m_EffectHeartRed, m_EffectHeartBlue;
  Vector3 m_EffectHeartOffset{0, 0.5f, -0.3f};
  std::map<int, std::vector<bool>> playerJudgedOk;
  std::map<int, std::map<Qm::TEAMIDX, bool>> teamJudgedOk;
  int m_CurrentCouplePart = 1, m_CurrentCoupleStep = 0;

  // Unused; kept for scripts
  int m_TotalScore = 0, m_ReadyPlayer = 0, m_FirstPlayer = 0;
  float m_LastChangePosTime = 0;
  Vector3 mFistPos{0};

  // Implemented in Lua
  void Awake();       // sets up the match
  Routine Prepare();  // the longer set-up, over some frames
  void GameStart();
  void OnScoreEcho(int slot, std::shared_ptr<Qm::PacketInGameEcho> echo);
  void DanceFinish();
  Routine WaitForResults();
  void OnGameEnd(Results records);
  void GetResult(Results records);
  void ShowResultUI();
  void UpdateUI();
  void OnMenuBtnClick();  // unused
  void OnMatchGone();

  // Overridden by modes
  virtual void SetRecorder();
  virtual void OnAwake();
  virtual void LoadGameData();  // overrides call this version once the song is chosen
  virtual void OnGameStart();
  virtual void OnUpdateGame(float tick);
  virtual void OnGetScore(DanceScore score);  // called for each own judgement
  virtual void OnPlayerMissed(int player, bool miss);
  virtual void GetScore(int id, int score, int rank);  // `rank` 1 also updates the ranking
  virtual void OnReplayDance();
  virtual void UpdateScores(std::shared_ptr<Qm::DanceIntIntRecords> record);
  virtual void OnRoleLeaveRoom(Args pars);
  virtual void OnRoleEnterRoom(Args pars);

  // From the start to the end: dance_game.cpp
  void SetAnimation();
  void GetReady();
  void OnAllPlayerReady();
  void StartMusic();
  void CountDown();
  void DanceFinish1(Args args);
  void checkRecords(Results& records);  // removes players who have left; adds a guild battle's opponents
  void ShowCombo(int player, int combo);
  void OnExpression(int player, int expression);
  void GetSameNotesTrigger(int user1, int user2, Qm::PANJUNG score);
  void ShowMissState(int player, bool miss);  // a stumble is shown for some seconds
  void OnAllCombo(float delay);
  void PlayAllComboSound();
  void PlayEndEffect();
  void UpdateActions(std::shared_ptr<Qm::DanceIntIntIntRecords> record);

  // Openings: match_openings.cpp
  Routine PlayTeamOpen();
  Routine PlayCoupleOpen();
  Routine ReadyGo();
  Routine ReadyGoBubble();
  Routine finishcountdown();
  Routine UpdateTeamScoreBar();

  // Show times: show_times.cpp
  void OnShowTime(int playerId, int index, bool isok, bool isfinal);
  void OnShowTimeFinish();

  // Buttons, and leaving: match_controls.cpp
  void ListenToRoom();
  void OnBack();
  void LeaveCallBack(bool b);
  bool MayStayInRoom() const;  // true if the player stays in the room when leaving the round
  void AppReset(Args args);
  void ClearWaitRoomStack();
  void OnBtnExpressions1();
  void OnBtnExpressions2();
  void OnBtnExpressions3();
  void OnBtnExpressions4();
  void OnBtnExpression(int expression);
  void EnableExpression();
  void OnSwitchHideScene();
  void OnSwitchFixCamera();
  void OnGuidePause(bool pause);

  bool IsAlone() const {
    return m_TeamMode < kTeams || m_TeamMode == kGuildBattle;
  }  // false in teams and couples
  bool IsLive() const { return !m_IsReplay && !m_IsTestGame; }
  bool Dances() const;                              // true if the player has a dancer's slot
  bool IsWatching() const;                          // true if `m_MyUserSn` has no dancer's slot
  Maybe<DanceAnimator> DancerOf(int player) const;  // none without an avatar
  bool IsDecodingSong() const;
  bool HasSong() const;  // true if the song is decoded to its end
  void AnimateAllDancers(const std::string& animation);

  struct NoteSettings {
    int diff, speed;
  };
  static std::optional<NoteSettings> GetNoteTesterSettings();  // none outside the note tester

  void Wake() override;
  void Start() override { Run(Prepare(), "Prepare"); }  // by now the template's note controller has woken
  void Update() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;

 protected:
  // A player on a dancer's slot, with record and avatar.
  struct Dancer {
    int id;
    Role* role;
    bool isRed;
    Gender gender;
    int place;  // index within the team, from 0
    int TeamMarkIndex() const { return place + (isRed ? 0 : 2); }
    int CoupleMarkIndex() const;  // red boy, red girl, blue boy, blue girl; -1 for others
  };
  using Marks = std::vector<Ref<Node>>;
  std::vector<Dancer> DancersOfBothTeams() const;
  Maybe<SceneController> Stage() const;
  static Maybe<Node> Mark(const Marks& marks, int index);  // none if out of range
  static Vector3 MiddleOfMarks(const Marks& marks, int first);
  static void Walk(Role* role, Node* mark);  // does nothing if either is missing
  static void Turn(Role* role, Vector3 angles);
  void MoveHearts(const Marks& marks);  // moves them above the two pairs

  void SetUpLessonSong(unsigned bpm);  // does nothing for other songs
  void Record(int player, Action action, int value);
  void BufferScore(DanceScore score);  // sends scores once a second; a fresh miss is shown and sent at once
  static void PlaySound(unsigned id);

 private:
  bool ShowsNotes() const { return m_IsTestGame || !IsWatching(); }
  bool IsLesson() const { return m_isGuide && !m_isNewBee; }
  bool IsRoomKind(Qm::ROOMKIND kind) const;
  bool HasJustMissed(int player) const;
  void AdvanceMusicTime();
  void UpdatePlayback();
  void SendScores(bool miss);
  EffectTarget* AddStageEffect(int id);
  Routine Open(bool couples);
  Routine Flash(Ref<Node> picture, unsigned sound, double seconds);
  void BeginShowTime(int key);
  void WalkToShowPlaces();
  void DanceShowTime(int key);
  void ShowLateResult(int playerId, bool isok);
  void PlaySoloShowTime(int player, bool isok, float passed);
  int ShowTimeMarkIndex(const Dancer& dancer) const;
  int LadderPlayerId(int side) const;  // 0 if unknown
  void ConnectControls();
  void StopMatch();
  static void RemoveNotesPanel();

  std::vector<Ref<Node>> stageEffects;
};
