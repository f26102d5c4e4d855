#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/songs/notes.hpp"
#include "client/protocol/enums.hpp"

class DanceGame;
class DanceRecorder;
class DanceSongData;
class Label;
namespace Qm {
struct DanceIntRecords;
}

// The notes of one match. Moves the judge line over the chart, judges misses and holds, and keeps and shows
// the combo; in a playback the judgements come from the recording. The four modes draw the notes and handle
// input.
class DanceController : public LuaBehaviour {
 public:
  // From the template
  float speed = 1;      // units of travel per chart line
  bool m_Auto = false;  // automatic play

  bool m_IsTest = false, m_Start = false, m_IsReplay = false;
  float m_MusicTime = 0, m_MiniTime = 0;
  float m_MusicOffset = 0;  // seconds of latency until the music is heard
  float m_SpeedRate = 1;
  unsigned m_Bpm = 0;
  float m_LinePerSecond = 0, m_JudgeLine = 0;
  BpmNotes m_AllBmpNotes;  // upcoming tempo changes
  BreakNotes m_Breaks;
  std::map<int, ShortNotes> m_AllShortNotes;  // by key
  std::map<int, LongNotes> m_AllLongNotes;
  std::vector<Ref<LongNote>> m_CurrentLongNotes = std::vector<Ref<LongNote>>(kDanceKeys);
  // The timing windows by Rate: in seconds for scripts, and in lines.
  enum Rate { kSight, kWindow, kCool, kGreat, kPerfect };
  std::vector<float> rateTime{1, 0.4f, 0.3f, 0.2f, 0.1f}, rateLine{16, 6.4f, 4.8f, 3.2f, 1.6f};
  unsigned m_ComboNum = 0;
  Ref<Label> m_Combo;
  std::vector<Ref<Node>> m_Scores;  // by DanceScore
  float m_LastShakeTime = -1000;
  Ref<DanceGame> m_Game;
  bool m_isGuide = false, m_isNewBee = false;
  bool m_isPause = false, m_isSmallPaulse = false;  // a lesson waits at a note
  Ref<ShortNote> m_FirstShortNote;
  Ref<LongNote> m_FirstHoldNote, m_FirstLongNote;
  std::vector<int> lastNum = std::vector<int>(kDanceKeys);  // the last tick of each key's hold
  bool allcombo = true;

  // Called by the match
  void SetReplay();
  virtual void PrepareDatas(Qm::GAMEMODE mode, std::shared_ptr<DanceSongData> songdata, int diff,
                            DanceGame* game,
                            float speedRate);  // throws for a chart that is missing or damaged
  void PreUpdateMusic(float time);             // call before the start, with negative seconds
  void StartMusic(float musicoffset);
  void UpdateMusic(float musicTime, float tick);
  virtual void Replay(std::shared_ptr<DanceRecorder> recorder);
  virtual bool CheckAllCombo();
  void FinishMusic();
  void StopMove();
  unsigned GetBpm() const { return m_Bpm; }
  virtual float GetFirstNoteTime();
  virtual bool IsLastRound(int num);
  virtual int getCouplePart(int step);
  virtual int getCoupleDance(int step);

  // Overridden by modes
  virtual void OnAwake();
  virtual void OnPrepareDatas();
  virtual void OnStartMusic();
  virtual void CheckInput();    // in each frame, also before the music
  virtual void OnLateUpdate();  // after an update of the notes
  virtual void OnAuto();
  virtual void AutoKey();
  virtual void CreateShortNote(ShortNote* note);
  virtual void CreateLongNotes(const LongNotes& notes, int i);
  virtual void CreateLongNote(LongNote* note);
  virtual void UpdateShortNotes(const ShortNotes& notes);
  virtual void UpdateLongNotes(const LongNotes& notes, int key);
  virtual bool GetKeyPressed(int keyId);
  virtual void ShowHitEffect(int key);
  virtual void ShowBoomEffect(int key);
  virtual void StartPressEffect(int key);
  virtual void EndPressEffect(int key);

  // The chart
  void AddShortNote(int key, std::shared_ptr<ShortNote> note);
  void AddLongNote(int key, std::shared_ptr<LongNote> note);
  void AddBpmNote(std::shared_ptr<BpmNote> note);
  void AddBreakNote(std::shared_ptr<BreakNote> note);
  void CreateNotes();
  void CreateShortNotes(const ShortNotes& notes);
  float MoveLine(float startline, float ticktime);

  // Judging. A press tag of 0 fits every note.
  Maybe<ShortNote> GetCurrentShortNote(int key, int presstag);
  Maybe<LongNote> GetCurrentLongNote(int key, int presstag);
  void SetCurrentLongNote(LongNote* note);
  virtual DanceScore GetScore(float time);  // grades a distance in lines
  virtual void CheckMissKey();
  virtual void CheckLongKeyPressed();
  virtual void LongNotesMissed(LongNote* note, int keyId);
  virtual void UpdateScore(DanceScore score);
  virtual void UpdateCombo(DanceScore score);
  virtual void UpdateScoreComboUI(DanceScore score);
  virtual void UpdateReplayScores(std::shared_ptr<Qm::DanceIntRecords> record);

  // Judges touches at their exact time, since frames are coarse and sometimes long: while a TouchTimeScope
  // lives, judge line and music time are those of that moment, also for the recording.
  //
  //   const TouchTimeScope then(*this, touch.time);  // in a button's handler: TouchTimeScope then(*this);
  class TouchTimeScope {
   public:
    TouchTimeScope(DanceController& notes, double realTime);
    explicit TouchTimeScope(DanceController& notes);  // uses the time of the touch being handled, if any
    TouchTimeScope(const TouchTimeScope&) = delete;
    ~TouchTimeScope() { std::tie(notes.m_JudgeLine, notes.m_MusicTime) = before; }

   private:
    DanceController& notes;
    const std::pair<float, float> before;
  };
  TouchTimeScope When(float musicTime) {  // for playbacks
    return {*this, lineTime + musicTime - m_MusicTime};
  }
  double lineTime = 0;  // the real time that matches `m_JudgeLine`

  void Wake() override;
  void OnDestroy() override;

 protected:
  static constexpr int kOnlyKey = static_cast<int>(DanceKeyIndex::DKI_Left1);  // in drum and bubble charts
  bool IsLesson() const { return m_isGuide && !m_isNewBee; }  // a lesson shows pages, and stops at the notes
  Held<DanceRecorder> Recording() const;                      // none in a test or a playback
  void ShowGuide(int index) const;                            // does nothing if the lesson's window is closed
  void HideGuide() const;
  void ReportCombo() const;                                 // shows the combo over the player; also sends it
  void ReportShowTime(int index, bool isok, bool isfinal);  // no effect in playbacks; in tests only shows it
  static DanceScore Grade(float lines, const std::vector<float>& windows);
  static void PlayClip(Node* object, const std::string& clip);  // does nothing without clips

 private:
  bool IsLessonPaused() const { return IsLesson() && (m_isPause || m_isSmallPaulse); }
  void SetTempo(unsigned bpm);
  void UpdateNotes();
  void Shake();
};
