// Lesson of the bubble mode: explains the first note of each kind, stops at each note, and shows a guiding
// finger. Newcomers and the note tester get only the finger.
#include "client/game/bubble/bubble_dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/guide_finger.hpp"
#include "engine/widgets/widgets.hpp"

using GuideFinger::kQuick, GuideFinger::kSlow;

namespace {

// Rows of the table DanceGuide. DanceGame shows the first; the last is unused.
enum Page {
  Bubble_Guide_Start = 1,
  Bubble_Guide_Good_1,
  Bubble_Guide_Good_2,
  Bubble_Guide_Bad_1,
  Bubble_Guide_Bad_2,
  Bubble_Normal_Guide_1,
  Bubble_Hold_Guide_1,
  Bubble_Long_Guide_1,
  Bubble_Guide_Finish
};
constexpr int kTapsToLearn = 3, kLongNotesToLearn = 2;
constexpr double kFreezeSeconds = 3, kFarewellSeconds = 6;

}  // namespace

// Showing a finger while a ring closes

void BubbleDanceController::ShowGuideFingerAt(ShortNote& note) {
  // A note that comes while another explanation runs is not stored as the first, so a later call
  // can still explain its kind.
  if (IsLesson() && !m_isSmallPaulse && !m_FirstShortNote) {
    m_FirstShortNote = &note;
    ExplainNote("SmallPauseShort", &note, Bubble_Normal_Guide_1);
  }
  // NeedsGuideFinger is false once the note has a finger, so repeated calls for the same note take
  // no second one from the pool.
  if (NeedsGuideFinger(note.fingerObj)) note.SetFinger(AddGuideFinger(note.noteObj));
}

void BubbleDanceController::ShowGuideFingerAt(LongNote& note) {
  // A reference, so the assignment below fills the field of the right kind. Slides and holds thus
  // get separate explanations.
  Ref<LongNote>& first = IsSlide(note) ? m_FirstLongNote : m_FirstHoldNote;
  if (IsLesson() && !m_isSmallPaulse && !first) {
    first = &note;
    ExplainNote("SmallPauseHold", &note, IsSlide(note) ? Bubble_Long_Guide_1 : Bubble_Hold_Guide_1);
  }
  if (!NeedsGuideFinger(note.fingerObj)) return;
  note.SetFinger(AddGuideFinger(note.noteObj));
  // The second finger of a slide stays hidden, as AddGuideFinger leaves it in a lesson, until
  // UpdateGuildFingerLong sends it along the path.
  if (IsLesson() && IsSlide(note)) note.SetFinger2(AddGuideFinger(note.noteObj));
}

// Sets the flag that holds back further explanations until BlinkNote clears it. The routine is
// chosen by name, so the name must match a routine that takes this kind of note.
void BubbleDanceController::ExplainNote(const char* routine, Value note, int page) {
  m_isSmallPaulse = true;
  StopRoutine(routine);
  StartRoutine(routine, note);
  ShowGuide(page);
}

Routine BubbleDanceController::SmallPauseShort(Ref<ShortNote> note) {
  SCRIPTED_ROUTINE(BubbleDanceController, SmallPauseShort, note);
  co_await BlinkNote(note->noteObj, note->judgeObj);
}

Routine BubbleDanceController::SmallPauseHold(Ref<LongNote> note) {
  SCRIPTED_ROUTINE(BubbleDanceController, SmallPauseHold, note);
  co_await BlinkNote(note->noteObj, note->judgeObj);
}

// Takes the nodes by value, so the coroutine keeps its own references while it waits. Either node
// may be null and is then skipped.
Routine BubbleDanceController::BlinkNote(Ref<Node> bubble, Ref<Node> ring) {
  constexpr float kDarkest = 0.1f;
  auto paint = [&](float grey) {
    for (auto& part : {bubble, ring})
      if (part) part->Need<Widget>()->SetColor({grey, grey, grey, 1});
  };
  for (const double start = Time::Real(); Time::Real() - start <= kFreezeSeconds;) {
    // The remainder is the signed distance to the nearest whole second, so the grey rises and
    // falls once a second between 0.1 and 0.6. After 0.25 s it is 0.35, after 0.5 s 0.6, after
    // 0.75 s 0.35 again.
    paint(kDarkest + static_cast<float>(std::abs(std::remainder(Time::Real() - start, 1))));
    co_await Seconds(kQuick);
  }
  // The loop ends on some shade of grey, so the full colour must be restored. If the flag below
  // stayed set, no other kind of note would be explained.
  paint(1);
  m_isSmallPaulse = false;
}

// Stopping at notes

bool BubbleDanceController::PauseLessonIfDue(int line, NOTESTATE state, const Ref<Node>& finger) {
  // Returns true just in the call that begins a pause: m_isPause then blocks later calls, so the
  // callers start their finger routine once per stop.
  if (!IsLesson() || m_isPause || state != NOTESTATE::NOTESTATE_UNJUDGED || LinesUntilDue(line) > 0)
    return false;
  // Stops the finger routine of an earlier note. It also clears m_isPause, so it must come before
  // the flag is set below.
  ResumeLesson();
  // Puts the chart on the note's exact line, even if a long frame has carried it past.
  m_JudgeLine = static_cast<float>(line);
  m_isPause = true;
  if (finger) finger->SetActive(true);
  return true;
}

void BubbleDanceController::PauseLessonAt(ShortNote& note) {
  if (PauseLessonIfDue(note.noteLine, note.notestate, note.fingerObj))
    StartRoutine("UpdateGuildFingerShort", &note);
}

void BubbleDanceController::PauseLessonAt(LongNote& note) {
  if (PauseLessonIfDue(note.startLine, note.notestate, note.fingerObj))
    StartRoutine(IsSlide(note) ? "UpdateGuildFingerLong" : "UpdateGuildFingerHold", &note);
}

// Stops the three routines by name, so a caller need not know which kind of note the lesson waits
// at. RecordTouch calls this for a touch that counted.
void BubbleDanceController::ResumeLesson() {
  m_isPause = false;
  for (auto* name : {"UpdateGuildFingerShort", "UpdateGuildFingerHold", "UpdateGuildFingerLong"})
    StopRoutine(name);
}

// Praise after a note

void BubbleDanceController::Praise(const ShortNote&) {
  // Tests for equality, so the praise comes with the third tap and is not repeated at the fourth.
  if (shortcount != kTapsToLearn) return;
  ShowGuide(Bubble_Guide_Good_2);
  m_Game->AnimateAllDancers("yingdao_dance_01");
}

void BubbleDanceController::Praise(const LongNote& note) {
  const bool slide = IsSlide(note), missed = note.notestate == NOTESTATE::NOTESTATE_MISSED;
  // Holds and slides are counted apart; the second of either kind brings its own page, chosen by
  // whether that note was missed.
  if ((slide ? longcount : holdcount) != kLongNotesToLearn) return;
  if (slide)
    ShowGuide(missed ? Bubble_Guide_Bad_2 : Bubble_Guide_Good_1);
  else
    ShowGuide(missed ? Bubble_Guide_Bad_1 : Bubble_Guide_Good_2);
  m_Game->AnimateAllDancers("yingdao_dance_02");
  // The second slide leads to the end of the lesson, hit or missed, after a delay that leaves time
  // to read the page and watch the dance.
  if (slide) m_Game->CallLater("DanceFinish", kFarewellSeconds);
}

// Fingers. They reach in from the nearer side of the screen.

bool BubbleDanceController::NeedsGuideFinger(const Ref<Node>& finger) const {
  return !finger && (m_IsTest || m_isGuide || m_isNewBee);
}

Vector3 BubbleDanceController::GuideFingerOffset(const Ref<Node>& bubble) {
  return GuideFinger::OffsetFromTarget(bubble->LocalPosition().x < 0);
}

Node* BubbleDanceController::AddGuideFinger(const Ref<Node>& bubble) {
  constexpr int kBeforeAll = 100;
  Node* finger = TakeFromPool(m_FingerObjects, guildFingerPfb, kBeforeAll);
  const Vector3 offset = GuideFingerOffset(bubble);
  finger->SetLocalPosition(bubble->LocalPosition() + offset);
  finger->Need<Sprite>()->SetFlip(offset.x < 0 ? Flip::Horizontally : Flip::Nothing);
  finger->Need<Sprite>()->SetAlpha(1);  // a slide's second finger is pale
  // In a lesson the finger waits hidden until PauseLessonIfDue shows it; elsewhere it is visible
  // at once.
  finger->SetActive(!IsLesson());
  return finger;
}

void BubbleDanceController::SetGuideFingerDown(const Ref<Node>& finger, bool down) {
  if (finger) GuideFinger::Pose(*finger->Get<Sprite>(), down);
}

Routine BubbleDanceController::UpdateGuildFingerShort(Ref<ShortNote> note) {
  SCRIPTED_ROUTINE(BubbleDanceController, UpdateGuildFingerShort, note);
  co_await Seconds(kQuick);
  // Has no end of its own: the finger goes down and up until ResumeLesson stops the routine.
  for (bool down = true;; down = !down) {
    SetGuideFingerDown(note->fingerObj, down);
    co_await Seconds(kSlow);
  }
}

// A hold is pressed once and kept down, so the finger pulses in place and does not tap.
Routine BubbleDanceController::UpdateGuildFingerHold(Ref<LongNote> note) {
  SCRIPTED_ROUTINE(BubbleDanceController, UpdateGuildFingerHold, note);
  co_await Seconds(kQuick);
  SetGuideFingerDown(note->fingerObj, true);
  if (note->fingerObj) GuideFinger::StartPulsing(note->fingerObj.get());
}

Routine BubbleDanceController::UpdateGuildFingerLong(Ref<LongNote> note) {
  SCRIPTED_ROUTINE(BubbleDanceController, UpdateGuildFingerLong, note);
  // A slide starts like a hold: the first finger presses the head while the pale one shows the
  // way.
  co_await UpdateGuildFingerHold(note);
  Node* pale = note->fingerObj2.get();
  if (!pale) co_return;
  pale->SetActive(true);
  const Vector3 end = PathPoint(*note, static_cast<int>(note->longPos.size()));
  // Moves at the pace of the song: a length of 16 lines at 8 lines per second takes 2 seconds. The
  // offset comes from the start bubble, so the finger keeps its side even if the path crosses the
  // middle.
  Tween::Move(pale, end + GuideFingerOffset(note->startObj), Length(*note) / m_LinePerSecond)
      .With(Ease::Linear)
      .Repeated(Tween::Repeat::FromStart);
}
