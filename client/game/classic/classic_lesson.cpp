// A finger shows the next button. The lesson waits until it is pressed; a newcomer's first song goes on.
#include "client/game/classic/classics_dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/guide_finger.hpp"
#include "engine/widgets/widgets.hpp"

namespace {

enum Page {
  Classic_Guide_Fanjian = 11,
  Classic_Guide_ShowTime = 13,
  Classic_Guide_Finish = 14,
  Classic_Guide_single = 26,
  Classic_Guide_Beat = 27,
  Classic_Guide_Multy = 28,
};
// Indexed by step number less one: step 2 shows Classic_Guide_Fanjian.
constexpr Page kPagesOfSteps[] = {Classic_Guide_single, Classic_Guide_Fanjian, Classic_Guide_Multy,
                                  Classic_Guide_ShowTime};
constexpr int kRowStop = 20, kBeatHint = 4;  // lines before the step's line

}  // namespace

void ClassicsDanceController::UpdateLesson() {
  if (!m_isGuide && !m_isNewBee) return;
  const int next = GetNextKey();
  auto stopsAt = [&](int linesBefore) {
    if (m_isPause || !IsNoteWithinLines(static_cast<float>(linesBefore))) return false;
    m_JudgeLine = static_cast<float>(m_CurrentNoteLine - linesBefore);
    m_isPause = true;
    PointFingerAt(next);
    return true;
  };
  if (m_isNewBee) {
    // For a key, showfingle prevents PointFingerAt from restarting the finger in later frames. A
    // newcomer's song is not paused.
    if (next == kNoKey ? IsNoteWithinLines(kBeatHint) : !showfingle && IsNoteWithinLines(kTapLead)) {
      showfingle = next != kNoKey;
      PointFingerAt(next);
    }
  } else if (next != kNoKey) {
    // stopsAt comes first, so the lesson also pauses at steps that have no page.
    if (stopsAt(kRowStop) && m_CurNoteNum >= 1 && m_CurNoteNum <= std::ssize(kPagesOfSteps))
      ShowGuide(kPagesOfSteps[m_CurNoteNum - 1]);
  } else if (stopsAt(0) && m_CurNoteNum == 1) {
    ShowGuide(Classic_Guide_Beat);
  }
}

void ClassicsDanceController::AdvanceLessonAfterKey() {
  if (!m_isNewBee && !(IsLesson() && m_isPause)) return;
  // While keys remain, the finger moves on and the pause stays. After the last key the chart runs
  // on to the step's own line, where UpdateLesson stops it again for the beat.
  if (const int next = GetNextKey(); next != kNoKey) return PointFingerAt(next);
  m_isPause = false;
  HideGuideFinger();
}

void ClassicsDanceController::AdvanceLessonAfterStep() {
  if (m_isNewBee) return HideGuideFinger();
  // Reads and clears the pause in one go; a step that did not end a pause changes nothing here.
  if (!IsLesson() || !std::exchange(m_isPause, false)) return;
  HideGuideFinger();
  if (m_CurNoteNum != 2) HideGuide();
  if (m_CurNoteNum == 2 || m_CurNoteNum == 4) m_Game->AnimateAllDancers("yingdao_dance_01");
  if (m_CurNoteNum == 3) m_Game->AnimateAllDancers("yingdao_dance_02");
}

void ClassicsDanceController::OnShowTimeFinish() {
  SCRIPTED(ClassicsDanceController, OnShowTimeFinish);
  ShowGuide(Classic_Guide_Finish);
}

// The old routine is stopped first, or two would move the same finger.
void ClassicsDanceController::PointFingerAt(int key) {
  StopRoutine("UpdateGuildFinger");
  StartRoutine("UpdateGuildFinger", key);
}

void ClassicsDanceController::HideGuideFinger() {
  StopRoutine("UpdateGuildFinger");
  m_Finger->node->SetActive(false);
  showfingle = false;
}

Routine ClassicsDanceController::UpdateGuildFinger(int key) {
  SCRIPTED_ROUTINE(ClassicsDanceController, UpdateGuildFinger, key);
  Node* finger = m_Finger->node;
  Tween::Stop(finger);
  // The signed size matters: a negative key means the beat button, and against an unsigned size it
  // would count as too large.
  if (key >= std::ssize(m_ControlButtons)) co_return;
  const bool onBeat = key < 0;
  finger->SetPosition((onBeat ? m_ButtonBeat : m_ControlButtons[key])->node->Position());
  // The button's place is set in world space and the offset added in local space, so this must
  // follow the line above.
  finger->SetLocalPosition(finger->LocalPosition() + GuideFinger::OffsetFromTarget(onBeat));
  m_Finger->SetFlip(onBeat ? Flip::Horizontally : Flip::Nothing);
  m_Finger->SetPivot(onBeat ? Pivot::TopLeft : Pivot::TopRight);
  finger->SetActive(true);
  // Starts with a short raised pose, then alternates slowly between down and up until
  // HideGuideFinger or PointFingerAt stops the routine.
  for (int pose = 0;; ++pose) {
    GuideFinger::Pose(*m_Finger, pose % 2 == 1);
    co_await Seconds(pose == 0 ? GuideFinger::kQuick : GuideFinger::kSlow);
  }
}
