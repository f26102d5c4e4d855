#pragma once
#include "client/game/classic/classics_dance_recoder.hpp"
#include "client/game/rhythm/dance_controller.hpp"

class Button;
class ClassicsDanceBeatBar;
class EffectTarget;
class Grid;
class Sprite;

// Last digit of a key's code. The tens digit: Gender of the partner who enters it, 0 for both.
ENUM(ClassicDanceKey, CDK_Key1, CDK_Key2, CDK_Key3, CDK_key4, CDK_key5);

// The classic mode: a song is a few rounds of steps. For each step the player enters a row of keys, and then
// taps the beat button on the step's line. A show time follows every round.
class ClassicsDanceController : public DanceController {
 public:
  // Lines before a step at which its keys, and then its beat tap, become possible
  static constexpr int kRowLead = 32, kTapLead = 24;

  // From the template
  Ref<ClassicsDanceBeatBar> m_BeatBar;
  Ref<Button> m_ButtonBeat;
  Ref<EffectTarget> m_BeatEffect;
  std::vector<Ref<Button>> m_ControlButtons;  // this and the next two are by button number
  std::vector<Ref<EffectTarget>> m_ControlEffect;
  std::vector<std::string> m_NoteSpriteName;  // suffix "1": waiting, "2": entered
  Ref<Label> m_RoundLabel;
  Ref<Sprite> m_RoundFinishSprite;                           // replaces the label at the last step
  Ref<Sprite> m_RoundFinishScore150, m_RoundFinishScore120;  // for a perfect last step; for another hit
  Ref<Sprite> m_NotesBackground, m_NotesBackCover;
  std::vector<Ref<Sprite>> m_NotesSpriteLight;
  Ref<Node> m_NotePfb;
  Ref<Grid> m_NotesGrid;
  Ref<Sprite> m_Finger;
  std::vector<Ref<EffectTarget>> m_ScoreEffects;  // by DanceScore
  Ref<Node> m_Rules;                              // shown until the first hits

  // The chart
  std::map<int, std::vector<std::string>> m_StepData;  // by round, from 1
  std::map<int, int> m_RoundSection;                   // by round: length in bars
  std::vector<int> m_StepCouplePart, m_StepCoupleDance;
  int m_WaitBeat = 0;

  // The current step
  int m_Round = 0, m_CurNoteNum = 0;  // from 1, once the music runs
  int m_CurrentNoteLine = 0;
  std::vector<int> m_TargetKeys;              // coded, see ClassicDanceKey
  std::vector<std::vector<int>> m_ClickKeys;  // button numbers of each press
  bool m_ShowNotes = false, showfingle = false;
  int showTimeNum = 0;
  std::vector<float> rateLine{12.5f, 8, 4.5f, 2, 1};

  int maxNoteCount = 12;
  std::vector<Ref<Sprite>> m_NotesList;
  float m_BackgroundMinWidth = 0, m_GridWidth = 0;
  Ref<Sprite> beatcenter;

  void OnAwake() override;
  void PrepareDatas(Qm::GAMEMODE mode, std::shared_ptr<DanceSongData> songdata, int diff, DanceGame* game,
                    float speedRate) override;  // throws DamagedChart if the step file cannot be read
  void OnStartMusic() override;
  void CheckInput() override;
  void OnLateUpdate() override;
  bool IsLastRound(int num) override;  // true if `num` is past the last round
  int getCouplePart(int step) override;
  int getCoupleDance(int step) override;
  int GetJudgeLine();  // the line of the current step
  std::vector<int> GetKeys();
  void SetTargetNotes();

  void OnNoteKey(Node* button, bool pressed);
  void UpdateNoteKey(Node* button);
  void OnBeat(Node* button, bool pressed);
  void UpdateBeat();
  DanceScore GetScore(float line) override;
  void CheckMissKey() override;
  void JudgeNotes(DanceScore score);
  void UpdateCombo(DanceScore score) override;
  void UpdateScoreComboUI(DanceScore score) override;
  void OnShowTime(bool isok, bool isfinal);

  // The row of keys: key_row.cpp
  void SetTargetKeys(std::vector<int> keys);
  void ShowNotes(bool shownotes);
  int GetNextKey();       // button number; -1 once the player's part of the row is entered
  bool CheckInputKeys();  // false after a wrong key, which resets the row

  // Without input: classic_playback.cpp
  void Replay(std::shared_ptr<DanceRecorder> recorder) override;
  void UpdateHitKeys(std::shared_ptr<Qm::DanceIntRecords> record);
  void UpdateGameKeys(std::shared_ptr<Qm::DanceIntRecords> record);
  void UpdateUICtrls(std::shared_ptr<Qm::ClassicsDanceUICtrls> record);
  void OnAuto() override;
  Routine AutoDance();

  // The lesson: classic_lesson.cpp
  Routine UpdateGuildFinger(int key);  // -1: the beat button
  void OnShowTimeFinish();

  static int ButtonOfKey(int key) { return key % 10; }
  bool IsOwn(int key) const;  // false for the partner's keys

 private:
  static constexpr int kNoKey = -1, kRecordedBeat = 8;
  bool IsNoteWithinLines(float linesBefore) const {
    return m_JudgeLine >= static_cast<float>(m_CurrentNoteLine) - linesBefore;
  }
  int CountStepsOfRound() const;
  bool HasCurrentStep() const { return m_CurNoteNum >= 1 && m_CurNoteNum <= CountStepsOfRound(); }
  bool AcceptsTouches() const;
  Held<ClassicsDanceRecoder> Recording() const;
  ClassicsDanceRecoder::Steps ReadSteps(const DanceSongData& song, int diff);
  void ShowButtons(bool shown);

  void MakeKeyRow();
  void ResetKeyRow();
  void UpdateKeyRowVisibility();
  void ShowKeyRow(bool shown);
  void ShowStepNumber(int number);
  void PulseKeyRow();

  void UpdateLesson();
  void AdvanceLessonAfterKey();
  void AdvanceLessonAfterStep();
  void PointFingerAt(int key);
  void HideGuideFinger();

  int stepsHit = 0;
};
