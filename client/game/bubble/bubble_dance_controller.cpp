// Hit tests and judgement of bubbles.
#include "client/game/bubble/bubble_dance_controller.hpp"

#include "client/game/rhythm/dance_game.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/device/device.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(BubbleDanceController, DanceController);
FIELDS(BubbleDanceController, shortNotePfb, shortNoteJudgePfb, holdNotePfb, holdJudgePfb, holdBarPfb,
       longNotePfb, longLinePfb, longPointPfb, longEndPfb, longStartPfb, longJudgePfb, scorePfb,
       m_ShowTimeBarLayer, m_ShowTimeBar, m_RoundLayer, m_RoundLabel, m_FinishMoveLayer, m_ShowtimeBarEffect,
       guildFingerPfb, effectLayer, keyHint, m_FingerObjects, m_NoteObjects, m_NoteJudgeObjects,
       m_HoldNoteObjects, m_HoldJudgeObjects, m_HoldBarObjects, m_LongNoteObjects, m_LongLineObjects,
       m_LongPointObjects, m_LongEndObjects, m_LongStartObjects, m_LongJudgeObjects, rateLine, m_EffectCamera,
       m_PressEffecs, m_ShowingEffect, m_ShortHitEffecs, m_ShortHitEffecsUsed, m_HoldHitEffecs,
       m_HoldHitEffecsUsed, m_HoldEffecs, m_HoldEffecsUsed, m_LongPointEffecs, m_LongPointEffecsUsed,
       m_LongMoveEffecs, m_ShowingLongMoveEffect, m_LongNote, m_TouchIdRecorded, m_Round, m_NotesNum,
       m_ShowTimeNotesNum, m_ShowTimeRoud, m_ShowTimeJudgeCount, m_PreviewLine, m_ScoreObjects,
       m_ScoreObjectsInUse, m_RecordPosObj, shortcount, holdcount, longcount, showTimeNum, autotouchid,
       showshowtimefulleffect);

using enum DanceScore;
using enum NOTESTATE;

namespace {

// Touch radii, in pixels
constexpr float kPickReach = 150, kReleaseReach = 100, kDriftReach = 100, kPointReach = 50;
constexpr float kLinesPerTick = 2;
constexpr unsigned kComboStep = 50;

// Returns the distance; on desktops it is scaled with the window, like the bubbles.
float Distance(Vector2 finger, Vector2 target) {
  return glm::distance(finger, target) * (Device::IsPhone() ? 1 : InterfaceRoot::PixelSize());
}

}  // namespace

// Finding the touched note

Vector2 BubbleDanceController::ScreenPointOf(const Ref<Node>& object) const {
  return Vector2(m_EffectCamera->WorldToScreen(object->Position()));
}

template <class Note>
Note* BubbleDanceController::FindNearestNote(const std::vector<std::shared_ptr<Note>>& notes,
                                             int Note::* line, Vector2 point) const {
  // In a lesson, touches find a note only while it is paused.
  if (IsLesson() && !m_isPause) return nullptr;
  Note* nearest = nullptr;
  float least = kPickReach;
  for (auto& note : notes) {
    const float ahead = LinesUntilDue((*note).*line);
    if (ahead > HitWindow()) break;
    // After a very long frame a note may be due before it has been shown.
    if (note->notestate != NOTESTATE_UNJUDGED || std::abs(ahead) >= HitWindow() || !note->noteObj) continue;
    if (const float far = Distance(point, ScreenPointOf(note->noteObj)); far <= least) {
      nearest = note.get();
      least = far;
    }
  }
  return nearest;
}

Maybe<ShortNote> BubbleDanceController::GetCurrentShortNote(float x, float y) {
  SCRIPTED(BubbleDanceController, GetCurrentShortNote, x, y);
  return FindNearestNote(m_AllShortNotes[kOnlyKey], &ShortNote::noteLine, {x, y});
}

Maybe<LongNote> BubbleDanceController::GetCurrentLongNote(float x, float y) {
  SCRIPTED(BubbleDanceController, GetCurrentLongNote, x, y);
  return FindNearestNote(m_AllLongNotes[kOnlyKey], &LongNote::startLine, {x, y});
}

// Touches

bool BubbleDanceController::CheckKeyRate(int touchid, float x, float y) {
  SCRIPTED(BubbleDanceController, CheckKeyRate, touchid, x, y);
  constexpr float kBurstScale = 1.3f;
  // A tap within reach wins over a long note, even one that is nearer.
  if (ShortNote* tap = GetCurrentShortNote(x, y)) {
    const Vector3 at = tap->noteObj->Position();
    PlayShortNoteEffect(at.x, at.y, at.z);
    Score(GetScore(std::abs(LinesUntilDue(tap->noteLine))), tap->noteObj);
    tap->notestate = NOTESTATE_JUDGED;
    // At 16 lines per second, the 4 lines of the fade-out last 0.25 seconds.
    Tween::Scale(tap->noteObj.get(), Vector3(kBurstScale), kFading / m_LinePerSecond).With(Ease::OutBack);
    tap->judgedLine = m_JudgeLine;
    tap->judgeObj->SetActive(false);
    if (tap->fingerObj) tap->fingerObj->SetActive(false);
    return true;
  }
  LongNote* note = GetCurrentLongNote(x, y);
  if (!note) return false;
  if (const Vector3 at = note->noteObj->Position(); IsSlide(*note))
    PlayLongMoveEffect(touchid, at.x, at.y, at.z);
  Grab(*note, touchid);
  return true;
}

void BubbleDanceController::Grab(LongNote& note, int touchid) {
  PlayPopSound();
  Score(GetScore(std::abs(LinesUntilDue(note.startLine))), note.noteObj);
  note.notestate = NOTESTATE_INJUDGE;
  note.touchID = touchid;
  // For a hold this counts the ticks judged, for a slide the points reached.
  note.judgeNum = 0;
  // The link goes both ways: ReleaseFinger and JudgeHold compare the two to see whether the finger
  // still plays this note.
  m_LongNote[touchid] = &note;
  if (note.fingerObj2) note.fingerObj2->SetActive(false);
}

// Releases the note's finger, unless it already plays another note.
void BubbleDanceController::ReleaseFinger(const LongNote& note) {
  if (m_LongNote[note.touchID].get() != &note) return;
  EndLongMoveEffect(note.touchID);
  m_LongNote[note.touchID] = nullptr;
}

bool BubbleDanceController::CheckKeyMove(int touchid, float x, float y) {
  SCRIPTED(BubbleDanceController, CheckKeyMove, touchid, x, y);
  LongNote* note = m_LongNote[touchid].get();
  if (!note) {  // a free finger picks up a slide in passing
    note = GetCurrentLongNote(x, y);
    if (!note || !IsSlide(*note)) return false;
    Grab(*note, touchid);
    return true;
  }
  if (note->notestate != NOTESTATE_INJUDGE) return false;
  if (IsSlide(*note)) {
    // A slide picked up in passing was given no trail above, so there may be none to move.
    if (auto& trail = m_ShowingLongMoveEffect[touchid]) trail->node->SetPosition(WorldPointAt(x, y));
    FollowSlide(*note, {x, y});
  } else if (Distance({x, y}, ScreenPointOf(note->noteObj)) > kDriftReach &&
             std::abs(LinesUntilDue(note->endLine)) > HitWindow()) {
    // Leaving the bubble loses the hold, unless its end is within the hit window.
    LongNotesMissed(note);
    ReleaseFinger(*note);
  }
  return true;
}

// Points must be reached in order; each has an equal share of the time.
void BubbleDanceController::FollowSlide(LongNote& note, Vector2 point) {
  const int next = note.judgeNum + 1, points = static_cast<int>(note.longPos.size());
  // The last point is the end bubble; the earlier ones come from pointObjs. With 4 points and
  // judgeNum 1, point 2 is next, at index 1.
  const Ref<Node> marker = next == points ? note.endObj : note.pointObjs.at(note.judgeNum);
  if (Distance(point, ScreenPointOf(marker)) > kPointReach) return;
  const float ahead = LinesUntilDue(note.startLine) + static_cast<float>(note.endLine - note.startLine) *
                                                          static_cast<float>(next) /
                                                          static_cast<float>(points);
  // Reaching a point too early loses the slide just as reaching it too late does.
  if (std::abs(ahead) > HitWindow()) {
    LongNotesMissed(&note);
    return ReleaseFinger(note);
  }
  const Vector3 at = marker->Position();
  PlayLongPointEffect(at.x, at.y, at.z);
  Score(DS_Perfect, marker);
  if (next < points) {
    note.judgeNum = next;
  } else {
    note.notestate = NOTESTATE_JUDGED;
    ReleaseFinger(note);
  }
}

bool BubbleDanceController::CheckKeyRelease(int touchid, float x, float y) {
  SCRIPTED(BubbleDanceController, CheckKeyRelease, touchid, x, y);
  // Unlinks the finger at once, whatever the outcome. ReleaseFinger would then find no link, so
  // the trail is ended separately below.
  LongNote* note = std::exchange(m_LongNote[touchid], nullptr).get();
  if (!note || note->notestate != NOTESTATE_INJUDGE) return false;
  const Ref<Node>& goal = IsSlide(*note) ? note->endObj : note->noteObj;
  // Only an early lift is tested here; lateness is left to JudgeHold and MissLateSlide. A slide
  // let go in time near its end bubble counts as finished even if points are left.
  if (LinesUntilDue(note->endLine) > HitWindow() || Distance({x, y}, ScreenPointOf(goal)) > kReleaseReach) {
    LongNotesMissed(note);
  } else {
    note->notestate = NOTESTATE_JUDGED;
    if (const Vector3 at = goal->Position(); !IsSlide(*note)) PlayHoldHitEffect(at.x, at.y, at.z);
  }
  EndLongMoveEffect(touchid);
  return true;
}

// Notes judged by time

void BubbleDanceController::JudgeHold(LongNote& note) {
  // A hold completes by itself at its end line, without the finger being lifted.
  if (LinesUntilDue(note.endLine) <= 0) {
    note.notestate = NOTESTATE_JUDGED;
    const Vector3 at = note.noteObj->Position();
    PlayHoldHitEffect(at.x, at.y, at.z);
    return ReleaseFinger(note);
  }
  const int ticks = static_cast<int>(-LinesUntilDue(note.startLine) / kLinesPerTick);
  if (ticks <= note.judgeNum) return;
  ++note.judgeNum;  // scores at most one tick per frame; later frames score the rest
  // If the finger has been taken from the note without a release, the next tick is a miss.
  m_LongNote[note.touchID].get() == &note ? Score(DS_Perfect, note.noteObj) : LongNotesMissed(&note);
}

// Misses a late slide, even if its finger was cancelled and plays another note by now.
void BubbleDanceController::MissLateSlide(LongNote& note) {
  const auto share =
      std::int64_t{note.endLine - note.startLine} * (note.judgeNum + 1) / std::ssize(note.longPos);
  if (LinesUntilDue(note.startLine + static_cast<int>(share)) >= -HitWindow()) return;
  LongNotesMissed(&note);
  ReleaseFinger(note);
}

void BubbleDanceController::CheckMissKey() {
  SCRIPTED(BubbleDanceController, CheckMissKey);
  for (auto& note : m_AllShortNotes[kOnlyKey]) {
    if (LinesUntilDue(note->noteLine) >= -HitWindow()) break;
    if (note->notestate != NOTESTATE_UNJUDGED) continue;
    Score(DS_Miss, note->noteObj);
    note->OnMiss();
  }
  for (auto& note : m_AllLongNotes[kOnlyKey]) {
    if (LinesUntilDue(note->startLine) >= -HitWindow()) break;
    // Long notes already in play are left to JudgeHold and MissLateSlide; roll notes are not
    // missed for a late start.
    if (note->notestate == NOTESTATE_UNJUDGED && note->noteNum != kRollNote) LongNotesMissed(note.get());
  }
}

void BubbleDanceController::LongNotesMissed(LongNote* note) {
  SCRIPTED(BubbleDanceController, LongNotesMissed, note);
  // This leaves the finger's link alone, so a caller whose note still has one must release it as
  // well.
  Score(DS_Miss, note->noteObj);
  note->OnMiss();
}

// Grades

DanceScore BubbleDanceController::GetScore(float time) {
  SCRIPTED(BubbleDanceController, GetScore, time);
  return Grade(time, rateLine);
}

void BubbleDanceController::Score(DanceScore score, const Ref<Node>& at) {
  // A note can be missed before it has been shown; its grade then goes to the origin.
  const Vector3 place = at ? at->LocalPosition() : Vector3(0);
  UpdateScore(score, place.x, place.y, place.z);
}

void BubbleDanceController::UpdateScore(DanceScore score, float x, float y, float z) {
  SCRIPTED(BubbleDanceController, UpdateScore, score, x, y, z);
  // During a replay, hits judged here must change neither score nor combo.
  if (m_IsReplay) return;
  UpdateScoreUI(score, x, y, z);
  UpdateCombo(score);
  m_Game->OnGetScore(score);
}

void BubbleDanceController::UpdateCombo(DanceScore score) {
  SCRIPTED(BubbleDanceController, UpdateCombo, score);
  // Misses don't count towards the show time, and neither do hits in sections without one.
  if (score != DS_Miss && m_ShowTimeRoud) CountShowTimeHit();
  DanceController::UpdateCombo(score);
}

// Shows the combo without shaking the screen, as the player aims at bubbles.
void BubbleDanceController::UpdateScoreComboUI(DanceScore score) {
  SCRIPTED(BubbleDanceController, UpdateScoreComboUI, score);
  // Zero is a multiple of 50 too, so the first test keeps a broken combo from being reported; 50,
  // 100 and 150 are.
  if (m_ComboNum > 0 && m_ComboNum % kComboStep == 0) ReportCombo();
  m_Combo->node->SetActive(m_ComboNum > 0);
  if (m_ComboNum > 0) m_Combo->SetText(std::to_string(m_ComboNum));
}
