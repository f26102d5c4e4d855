// The lesson of the falling notes: it stops at every note, and a finger shows what to do.
#include "client/game/falling/vos_dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/guide_finger.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/sprite.hpp"

using GuideFinger::kQuick, GuideFinger::kSlow;

namespace {

enum Page { Vos_Guide_Short = 16, Vos_Guide_Move, Vos_Guide_Long, Vos_Guide_Finish };
constexpr int kTapsToLearn = 3, kSlidesToLearn = 3, kHoldsToLearn = 2;
constexpr float kSlideShown = 0.3f, kFarewell = 5;  // seconds
// These must match the names given to StartRoutine below. A routine missing here would keep moving
// the finger after the lesson goes on.
constexpr const char* kFingerRoutines[] = {"UpdateGuildFingerShort", "UpdateGuildFingerLong",
                                           "UpdateGuildFingerMove"};

}  // namespace

// Stops the lesson at a note that is due and unjudged, and returns true only in the call that does
// so.
bool VosDanceController::PauseLessonIfDue(int line, NOTESTATE state) {
  if (!IsLesson() || m_isPause || state != NOTESTATE::NOTESTATE_UNJUDGED || LinesUntilDue(line) > 0)
    return false;
  m_JudgeLine = static_cast<float>(line);
  m_isPause = true;
  for (auto* name : kFingerRoutines) StopRoutine(name);
  return true;
}

void VosDanceController::ResumeLesson() {
  if (!IsLesson()) return;
  m_isPause = false;
  for (auto* name : kFingerRoutines) StopRoutine(name);
}

void VosDanceController::TeachTap(ShortNote& note) {
  UpdateTapNote(note);  // creates the object that the finger points at
  // Under automatic play UpdateTapNote has just pressed the key and so resumed the lesson; then no
  // finger is wanted.
  if (m_isPause) StartRoutine("UpdateGuildFingerShort", &note);
  if (shortcount++ == 0) ShowGuide(Vos_Guide_Short);
}

void VosDanceController::TeachLong(LongNote& note) {
  const bool slide = note.endLine - note.startLine <= kStepLines;
  // A slide stops the lesson one line later than a hold, as its head is drawn level with the
  // arrow: a slide starting at 480 pauses at 481.
  if (!PauseLessonIfDue(note.startLine + slide, note.notestate)) return;
  UpdateLongNote(&note);
  StartRoutine(slide ? "UpdateGuildFingerMove" : "UpdateGuildFingerLong", &note);
  if ((slide ? movecount : longcount)++ == 0) ShowGuide(slide ? Vos_Guide_Move : Vos_Guide_Long);
}

void VosDanceController::EndTeachingTap() {
  HideGuideFinger();
  // The count rises when a tap stops the lesson. It is compared for equality, so taps after the
  // third do not set this off again.
  if (!IsLesson() || shortcount != kTapsToLearn) return;
  HideGuide();
  m_Game->AnimateAllDancers("yingdao_dance_01");
}

void VosDanceController::EndTeachingLong(const LongNote& note) {
  HideGuideFinger();
  if (!IsLesson()) return;
  const bool slide = note.endLine - note.startLine <= kStepLines;
  if (slide && movecount == kSlidesToLearn) {
    HideGuide();
    m_Game->AnimateAllDancers("yingdao_dance_02");
  } else if (!slide && longcount == kHoldsToLearn) {
    if (const auto teacher = Qm::UIManager::GetWindow<DanceGuideWindow>())
      teacher->ShowGuide(Vos_Guide_Finish);
    m_Game->AnimateAllDancers("yingdao_dance_01");
    m_Game->CallLater("DanceFinish", kFarewell);
  }
}

// The finger

void VosDanceController::HideGuideFinger() {
  if (!m_Finger || m_isPause) return;  // the finger may show the next note already
  Tween::Stop(m_Finger->node);
  m_Finger->node->SetActive(false);
}

void VosDanceController::ShowGuideFinger(bool down) { GuideFinger::Pose(*m_Finger, down); }

// Returns the finger's place: beside `part`, on the note's side.
Vector3 VosDanceController::GuideFingerPlace(Node* part, DanceKeyIndex key) const {
  // Goes from the tilted panel to the flat world, then into the space of the finger's parent,
  // where the offset is added.
  return m_Finger->node->Parent()->ToLocal(OverPanel::Place(part)) +
         GuideFinger::OffsetFromTarget(IsLeftKey(key));
}

// Stops the last tween before placing the finger, since a running one would go on moving it.
// Without a head the finger stays where it was.
void VosDanceController::PointFingerAt(Node* head, DanceKeyIndex key) {
  Tween::Stop(m_Finger->node);
  if (head) m_Finger->node->SetLocalPosition(GuideFingerPlace(head, key));
  m_Finger->SetFlip(IsLeftKey(key) ? Flip::Horizontally : Flip::Nothing);
  ShowGuideFinger(false);
  m_Finger->node->SetActive(true);
}

Routine VosDanceController::UpdateGuildFingerShort(Ref<ShortNote> note) {
  SCRIPTED_ROUTINE(VosDanceController, UpdateGuildFingerShort, note);
  PointFingerAt(note->NoteObject(), note->keyIndex);
  co_await Seconds(kQuick);
  // Has no end of its own: ResumeLesson or the next pause stops the routine by its name.
  for (bool down = true;; down = !down) {
    ShowGuideFinger(down);
    co_await Seconds(kSlow);
  }
}

Routine VosDanceController::UpdateGuildFingerLong(Ref<LongNote> note) {
  SCRIPTED_ROUTINE(VosDanceController, UpdateGuildFingerLong, note);
  PointFingerAt(note->NoteObject(), note->keyIndex);
  co_await Seconds(kQuick);
  ShowGuideFinger(true);
  // The routine ends here and leaves the pulse running, for HideGuideFinger or PointFingerAt to
  // stop.
  GuideFinger::StartPulsing(m_Finger->node);
}

Routine VosDanceController::UpdateGuildFingerMove(Ref<LongNote> note) {
  SCRIPTED_ROUTINE(VosDanceController, UpdateGuildFingerMove, note);
  for (;;) {
    PointFingerAt(note->NoteObject(), note->keyIndex);
    co_await Seconds(kQuick);
    ShowGuideFinger(true);
    // CreateSegment makes no arrow for a slide that stays in its lane; the finger then just
    // presses in place.
    if (Node* arrow = note->nextLongNote ? note->nextLongNote->ArrowObject() : nullptr)
      Tween::Move(m_Finger->node, GuideFingerPlace(arrow, note->keyIndex), kSlow).With(Ease::Linear);
    co_await Seconds(kSlideShown);
  }
}
