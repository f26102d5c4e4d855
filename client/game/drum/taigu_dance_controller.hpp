#pragma once
#include "client/game/rhythm/dance_controller.hpp"

class ClipPlayer;
class EffectTarget;
class ProgressBar;
class Sprite;
class Widget;

// The drum: notes run along one lane and ask for the left hand, the right one or both. Some are held. In a
// roll, strokes fill a bar, and a full bar earns the show time that follows it.
class TaiguDanceController : public DanceController {
 public:
  enum Hand { kLeft = 1, kRight = 2, kBoth = 3 };  // also the low bits of a note's number

  // From the template
  std::vector<Ref<Node>> m_NotePfbs, m_LinePfbs, m_EndPfbs;  // heads, bars and ends, by the kind of note
  Ref<Widget> m_Center;
  Ref<Node> m_NotesContainer, m_LeftBtn, m_RightBtn;
  Ref<Node> m_MadlyHits;                        // the roll's panel
  Ref<ClipPlayer> m_LeftGuChui, m_RightGuChui;  // the sticks
  Ref<Label> m_MadlyHitComb;
  Ref<ProgressBar> m_MadlyHitBar;
  Ref<EffectTarget> m_MadlyHitBGEffect, m_ComboEffect, m_Effect1, m_Effect2;
  std::vector<Ref<EffectTarget>> m_FlyEffects;
  Ref<Sprite> m_LeftFinger, m_RightFinger;

  Ref<ClipPlayer> m_MadlyHitAnim;
  Ref<EffectTarget> m_MadlyHitEffect;
  int m_PressTag = 0;                                // the hands that are down
  std::vector<float> rateLine{3, 2.5f, 2, 1.5f, 1};  // by Rate; the base's wider windows find notes
  bool m_InMadly = false;                            // true during a roll
  int m_ComboMadly = 0;
  float m_MadlyHitProgress = 0, m_IncreaseProgress = 0, m_LastMadlyHitTime = 0;
  int shortcount = 0, longcount = 0;  // notes at which the lesson has stopped
  float lastautomadlyhitline = 0;
  int automadlyhittimes = 0, showTimeNum = 0, lastNum1 = 0, curFlyIndex = 0;

  void OnAwake() override;
  void OnPrepareDatas() override;
  void CreateShortNote(ShortNote* note) override;
  void CreateLongNote(LongNote* note) override;
  void UpdateShortNotes(const ShortNotes& notes) override;
  void UpdateLongNotes(const LongNotes& notes, int key) override;
  void UpdateLongNote(LongNote* note);

  void OnPressKey(Node* go, bool b);
  void PressLeftKey();
  void PressRightKey();
  void ReleaseLeftKey();
  void ReleaseRightKey();
  bool CheckKeyRate();  // true if the press hit a note
  DanceScore GetScore(float Line) override;
  void CheckLongKeyPressed() override;
  void CheckLongNote();
  void PlayShortNoteEffect(ShortNote* note);
  void PlayLongNoteEffect(LongNote* note);
  void UpdateScoreComboUI(DanceScore score) override;

  void OnDelayShowTime();
  void OnShowTimeFinish();
  void Replay(std::shared_ptr<DanceRecorder> recorder) override;
  void UpdateHitKeys(std::shared_ptr<Qm::DanceIntRecords> record);

  // The lesson's fingers: drum_lesson.cpp
  Routine UpdateGuildFingerShort(Ref<ShortNote> note);
  Routine UpdateGuildFingerLong(Ref<LongNote> note);
  Routine UpdateGuildFingerMadly(Ref<LongNote> note);

 private:
  float LinesUntilDue(int line) const { return static_cast<float>(line) - m_JudgeLine; }
  Node* MakeNotePart(const std::vector<Ref<Node>>& originals, int noteNum, int depth);
  void Place(Ref<Node> part, float linesAhead) const;
  void PlaceLongNote(LongNote& note);
  void UpdateRoll(LongNote& note);
  void BeginRoll(LongNote& note);
  void EndRoll(LongNote& note);
  void ShowRollHit();
  void SetButtonPressed(Node* button, bool down);
  void AutoPress(int hands, float seconds);
  int CountShowTimes() const;

  bool PauseLessonIfDue(int line, NOTESTATE state);
  void TeachTap(ShortNote& note);
  void TeachLong(LongNote& note);
  void EndTeaching(int count, const char* dance);
  void AllowOneHand();
  void StopGuideFingers();
  void HideGuideFingers();
  void ShowGuideFingers(int hands, int down);
  int strokesWithOneHand = 0;  // strokes at the note where the lesson waits
};
