#pragma once
#include "client/game/rhythm/dance_controller.hpp"
#include "engine/input/input.hpp"

class Camera;
class EffectTarget;
class ProgressBar;
namespace Qm {
struct BubbleScoreRecords;
struct DanceTouchRecords;
}  // namespace Qm

// Bubbles appear anywhere on the screen, each in a ring that closes on its beat. A tap is touched, a hold is
// kept down, a slide is followed along its path. Some sections end in a show time, which enough hits earn.
//
// A touch's x and y are pixels of the screen; a grade's x, y and z lie in the controller's own space.
class BubbleDanceController : public DanceController {
 public:
  using Objects = std::vector<Ref<Node>>;
  using Effects = std::vector<Ref<EffectTarget>>;

  // From the template
  Ref<Node> shortNotePfb, shortNoteJudgePfb, holdNotePfb, holdJudgePfb, holdBarPfb;
  Ref<Node> longNotePfb, longLinePfb, longPointPfb, longEndPfb, longStartPfb, longJudgePfb;
  Ref<Node> scorePfb, guildFingerPfb;
  Ref<Node> m_ShowTimeBarLayer, m_RoundLayer, m_FinishMoveLayer;
  Ref<ProgressBar> m_ShowTimeBar;
  Ref<Label> m_RoundLabel;
  Ref<EffectTarget> m_ShowtimeBarEffect;
  Ref<Node> effectLayer;  // in front of the bubbles
  Ref<Node> keyHint;      // keys for desktops

  // Pools: idle objects, and those in use, oldest first
  Objects m_FingerObjects, m_NoteObjects, m_NoteJudgeObjects, m_HoldNoteObjects, m_HoldJudgeObjects,
      m_HoldBarObjects, m_LongNoteObjects, m_LongLineObjects, m_LongPointObjects, m_LongEndObjects,
      m_LongStartObjects, m_LongJudgeObjects, m_ScoreObjects, m_ScoreObjectsInUse;
  Effects m_PressEffecs, m_LongMoveEffecs, m_ShortHitEffecs, m_ShortHitEffecsUsed, m_HoldHitEffecs,
      m_HoldHitEffecsUsed, m_HoldEffecs, m_HoldEffecsUsed, m_LongPointEffecs, m_LongPointEffecsUsed;

  // By finger
  std::map<int, Ref<EffectTarget>> m_ShowingEffect, m_ShowingLongMoveEffect;
  std::map<int, Ref<LongNote>> m_LongNote;  // the note that a finger plays
  std::map<int, bool> m_TouchIdRecorded;    // true from the finger's first note until it lifts

  // Sections
  int m_Round = 0;                                       // breaks passed
  std::vector<int> m_NotesNum;                           // possible hits by section
  bool m_ShowTimeRoud = false;                           // section ends in a show time
  int m_ShowTimeNotesNum = 0, m_ShowTimeJudgeCount = 0;  // hits needed, and made
  int showTimeNum = 0;
  bool showshowtimefulleffect = false;

  std::vector<float> rateLine{16, 8, 6, 4, 2};
  int m_PreviewLine = 16;
  Ref<Camera> m_EffectCamera;
  Ref<Node> m_RecordPosObj;                          // converts pixels to recorded positions and back
  int shortcount = 0, holdcount = 0, longcount = 0;  // finished notes
  int autotouchid = 0;

  // Judging: bubble_dance_controller.cpp. The three checks return true if the touch plays a note.
  Maybe<ShortNote> GetCurrentShortNote(float x, float y);
  Maybe<LongNote> GetCurrentLongNote(float x, float y);
  bool CheckKeyRate(int touchid, float x, float y);
  bool CheckKeyMove(int touchid, float x, float y);
  bool CheckKeyRelease(int touchid, float x, float y);
  void CheckMissKey() override;
  void LongNotesMissed(LongNote* note);
  DanceScore GetScore(float time) override;
  void UpdateScore(DanceScore score, float x, float y, float z);
  void UpdateCombo(DanceScore score) override;
  void UpdateScoreComboUI(DanceScore score) override;

  // Touches, live, recorded and automatic: bubble_touches.cpp
  void CheckInput() override;
  void OnTouch(int touchid, int phase, float x, float y);
  bool OnTouchBegin(int touchid, float x, float y);
  bool OnTouchMove(int touchid, float x, float y);
  bool OnTouchEnd(int touchid, float x, float y);
  void RecordKey(int touchId, int state, float x, float y);
  void Replay(std::shared_ptr<DanceRecorder> recorder) override;
  void UpdateReplayScores(std::shared_ptr<Qm::BubbleScoreRecords> record);
  void UpdateReplayKeys(std::shared_ptr<Qm::DanceTouchRecords> record);
  Routine AutoTouchEnd(int id);

  // The notes on the screen: bubble_display.cpp
  Vector3 GetNotesPos(float x, float y);  // from chart coordinates
  void UpdateShortNotes(const ShortNotes& notes) override;
  void UpdateLongNotes(const LongNotes& notes, int key) override;
  void UpdateHoldNote(LongNote* note);
  void UpdateLongNote(LongNote* note);  // updates a slide

  // Pools, effects and grades: bubble_effects.cpp. Effects take world positions.
  void OnAwake() override;
  void PlayShortNoteEffect(float x, float y, float z);
  void PlayHoldHitEffect(float x, float y, float z);
  void PlayHoldEffect(float x, float y, float z);
  void PlayLongPointEffect(float x, float y, float z);
  void PlayLongMoveEffect(int touchid, float x, float y, float z);
  void EndShorNoteEffect();
  void EndHoldHitEffect();
  void EndHoldEffect();
  void EndLongPointEffect();
  void EndLongMoveEffect(int touchid);
  void UpdateScoreUI(DanceScore score, float x, float y, float z);
  void EndScoreUI();

  // Sections and show times: bubble_sections.cpp
  void OnPrepareDatas() override;
  void OnLateUpdate() override;
  void OnShowTime();
  Routine OnBreak(std::shared_ptr<BreakNote> breaknote);

  // The lesson: bubble_lesson.cpp
  Routine SmallPauseShort(Ref<ShortNote> note);
  Routine SmallPauseHold(Ref<LongNote> note);
  Routine UpdateGuildFingerShort(Ref<ShortNote> note);
  Routine UpdateGuildFingerHold(Ref<LongNote> note);
  Routine UpdateGuildFingerLong(Ref<LongNote> note);

  // The base's overloads, never called here.
  using DanceController::LongNotesMissed;
  using DanceController::UpdateReplayScores;
  using DanceController::UpdateScore;

 private:
  static constexpr float kClosing = 8;  // lines that a ring takes to close
  static constexpr float kFading = 4;   // lines of a tap's fade-out
  float LinesUntilDue(int line) const { return static_cast<float>(line) - m_JudgeLine; }
  float HitWindow() const { return rateLine.at(kWindow); }
  static bool IsSlide(const LongNote& note) { return !note.longPos.empty(); }
  static float Length(const LongNote& note) {  // in lines; never 0
    return static_cast<float>(std::max(note.endLine - note.startLine, 1));
  }

  template <class Note>
  Note* FindNearestNote(const std::vector<std::shared_ptr<Note>>& notes, int Note::* line,
                        Vector2 point) const;
  Vector2 ScreenPointOf(const Ref<Node>& object) const;
  void Score(DanceScore score, const Ref<Node>& at);
  void Grab(LongNote& note, int touchid);
  void ReleaseFinger(const LongNote& note);
  void FollowSlide(LongNote& note, Vector2 point);
  void JudgeHold(LongNote& note);
  void MissLateSlide(LongNote& note);

  void HandleTouch(const InputEvent& event);
  void HandleKey(const InputEvent& event);
  void HandlePointer(const InputEvent& event);
  void Move(int finger, const InputEvent& event, bool isLast);
  void RecordTouch(int touchid, TouchPhase phase, float x, float y);
  void AutoPlay(ShortNote& note);
  void AutoPlay(LongNote& note);

  template <class Note>
  void AnimateApproach(Note& note, float ahead);
  void Show(ShortNote& note);
  void ShowHoldNote(LongNote& note);
  void ShowSlideNote(LongNote& note);
  void UpdateHoldBar(LongNote& note);
  Vector3 PathPoint(const LongNote& note, int index);
  void MoveSlideHead(LongNote& note);
  void DrawPath(LongNote& note);
  bool IsLongNoteFinished(const LongNote& note) const;
  void FinishNote(ShortNote& note);
  void FinishNote(LongNote& note);

  Node* MakeHiddenCopy(const Ref<Node>& original);
  Node* TakeFromPool(Objects& pool, const Ref<Node>& original, int depth);
  static void ReturnToPool(Objects& pool, const Ref<Node>& object);
  EffectTarget* MakeEffect(int id);
  EffectTarget* ShowEffect(Effects& pool, int id, float seconds, Vector3 place);
  Vector3 WorldPointAt(float x, float y) const;
  void ShowPressEffect(int touchid, float x, float y);
  void HidePressEffect(int touchid);
  static void PlayPopSound();

  void CountShowTimeHit();
  bool HasOneShowTime() const;

  void PauseLessonAt(ShortNote& note);
  void PauseLessonAt(LongNote& note);
  bool PauseLessonIfDue(int line, NOTESTATE state, const Ref<Node>& finger);
  void ResumeLesson();
  void ShowGuideFingerAt(ShortNote& note);
  void ShowGuideFingerAt(LongNote& note);
  bool NeedsGuideFinger(const Ref<Node>& finger) const;
  Node* AddGuideFinger(const Ref<Node>& bubble);
  void ExplainNote(const char* routine, Value note, int page);
  Routine BlinkNote(Ref<Node> bubble, Ref<Node> ring);
  void Praise(const ShortNote& note);
  void Praise(const LongNote& note);
  static Vector3 GuideFingerOffset(const Ref<Node>& bubble);
  static void SetGuideFingerDown(const Ref<Node>& finger, bool down);

  Vector2 pointer{0};           // mouse position up to the current event
  std::set<int> keysDown;       // finger ids of the held keys
  std::map<int, double> moves;  // by finger: real time of the last handled move
};
