#pragma once
#include "client/game/falling/dance_key.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "engine/input/input.hpp"

class Sprite;
namespace Qm {
struct DanceTouchRecord;
struct DanceTouchRecords;
}  // namespace Qm

// The falling notes: taps, bombs, holds and slides come down four lanes onto a row of keys. It lives on the
// notes panel (content/ui/LD/DanceNotesPanel.tmpl), and all notes are its children.
class VosDanceController : public DanceController {
 public:
  using Pool = std::vector<Ref<Node>>;  // hidden objects

  // From the template
  std::vector<Ref<DanceKey>> m_Keys;  // from left to right
  Ref<Node> shortNoteLeftPfb, shortNoteRightPfb, shortNoteBoomPfb, longStartLeftPfb, longStartRightPfb;
  Ref<Node> longPointPfb, longLinePfb, longLeftArrowPfb, longRightArrowPfb;
  Ref<EffectTarget> m_ComboEffect1, m_ComboEffect2, m_ComboEffect3, m_AllComboEffect1, m_AllComboEffect2;
  Ref<Node> m_BG;

  std::vector<Ref<Sprite>> spritelight;
  std::vector<Vector3> m_StartPos;            // by key: where its notes are due
  std::map<int, Ref<DanceKey>> m_PressedKey;  // by finger
  Ref<Camera> m_EffectCamera;
  std::vector<Ref<EffectTarget>> m_PressEffecs;      // idle rings
  std::map<int, Ref<EffectTarget>> m_ShowingEffect;  // rings at fingers that hit nothing
  float m_RecordKeyTime = 0;                         // seconds since the last recorded sample
  Ref<Node> m_RecordPosObj;                          // converts screen to panel points and back
  std::vector<std::shared_ptr<Qm::DanceTouchRecord>> m_ReplayKeys;  // one for each finger that is down
  Pool m_NoteObjectsLeft, m_NoteObjectsRight, m_LongStartObjectsLeft, m_LongStartObjectsRight, m_BoomObjects;
  Ref<Sprite> m_Finger;
  int shortcount = 0, movecount = 0, longcount = 0;  // the lesson's stops so far
  float comboctitime = 1;

  // Display: vos_dance_controller.cpp
  void OnAwake() override;
  void OnPrepareDatas() override;
  void CreateShortNote(ShortNote* note) override;
  void CreateLongNotes(const LongNotes& notes, int i) override;
  void CreateLongNote(LongNote* note) override;  // also creates the next segments
  Node* CreateLongStartLeft(Vector3 pos);
  Node* CreateLongStartRight(Vector3 pos);
  Node* CreateLeftArrow(Vector3 pos);
  Node* CreateRightArrow(Vector3 pos);
  Node* CreateLongPoint(Vector3 pos);
  Node* CreateLongLine(Vector3 p1, Vector3 p2);
  void UpdateShortNotes(const ShortNotes& notes) override;
  void UpdateLongNotes(const LongNotes& notes, int key) override;
  void UpdateLongNote(LongNote* note);  // updates later segments first
  void OnLateUpdate() override;
  void UpdateScoreComboUI(DanceScore score) override;
  bool CheckAllCombo() override;

  // Fingers, live and recorded: falling_touches.cpp
  void CheckInput() override;
  Maybe<DanceKey> GetTargerKey(Vector3 pos);  // the key under a screen point, or none
  void RecordKey(int touchId, int state, Vector2 pos);
  void Replay(std::shared_ptr<DanceRecorder> recorder) override;
  void UpdateReplayKeys(std::shared_ptr<Qm::DanceTouchRecords> record);
  void ReplayTouch();

  // Judging: falling_judgement.cpp. Presses return true if they hit a note.
  bool PressKey(int touchId, DanceKey* key);
  void ReleaseKey(int touchId, DanceKey* key);
  void MoveInKey(int touchId, DanceKey* key);
  void MoveOutKey(int touchId, DanceKey* key);
  bool CheckKeyRate(int key);
  void CheckKeyRelease(int keyId);
  bool CheckKeyMoveIn(int keyId);
  void CheckKeyMoveOut(int keyId);
  void LongNotesMissed(LongNote* note, int keyId) override;
  Maybe<DanceKey> GetKey(int keyIndex);  // none for a lane without a key
  bool GetKeyPressed(int keyId) override;
  void ShowHitEffect(int key) override;
  void ShowBoomEffect(int key) override;
  void StartPressEffect(int key) override;
  void EndPressEffect(int key) override;

  // The lesson: falling_lesson.cpp
  Routine UpdateGuildFingerShort(Ref<ShortNote> note);
  Routine UpdateGuildFingerLong(Ref<LongNote> note);
  Routine UpdateGuildFingerMove(Ref<LongNote> note);

 private:
  static constexpr int kStepLines = 2;  // a segment of this length is only passed through, not held
  static constexpr int kRingEffect = 25;
  static bool IsSlideStep(const LongNote* note) {
    return note && note->endLine == note->startLine + kStepLines;
  }
  static bool IsLeftKey(DanceKeyIndex key) { return key < DanceKeyIndex::DKI_Right4; }
  float LinesUntilDue(int line) const { return static_cast<float>(line) - m_JudgeLine; }

  float SpeedRate() const { return std::max(m_SpeedRate, 1.0f); }  // recordings may be invalid
  float CurvedNoteHeight(float ahead) const;                       // height above the keys
  float NoteHeight(float ahead) const;  // like CurvedNoteHeight, but never turns upwards
  Vector3 PositionAboveKey(DanceKeyIndex key, float height) const;
  Node* Make(Node* original, Vector3 pos);
  Node* Take(Pool& pool, Node* original);
  Pool& NotePoolOf(const ShortNote& note);
  void UpdateTapNote(ShortNote& note);
  void CreateSegment(LongNote& note);
  void UpdateSegment(LongNote& note);
  void PlaceSegment(LongNote& note, float headLine);
  void FinishSegment(LongNote& note);
  void AutoRelease(int key);
  void HideComboEffects();

  void Handle(const Touch& touch);
  bool HandleTouch(int touchId, TouchPhase phase, Vector2 point);  // true when the finger has changed its key
  void ShowTouchRing(int touchId, Vector3 place);
  void HideTouchRing(int touchId);

  void PassSlideToKey(int keyId);
  void StartHold(LongNote& note);
  void ReleaseNote(int keyId, bool inTime);

  bool PauseLessonIfDue(int line, NOTESTATE state);
  void TeachTap(ShortNote& note);
  void TeachLong(LongNote& note);
  void EndTeachingTap();
  void EndTeachingLong(const LongNote& note);
  void ResumeLesson();
  void HideGuideFinger();
  void PointFingerAt(Node* head, DanceKeyIndex key);
  Vector3 GuideFingerPlace(Node* part, DanceKeyIndex key) const;
  void ShowGuideFinger(bool down);

  std::unordered_map<const LongNote*, float> judgedLines;  // by segment: the line up to which it was held
};
