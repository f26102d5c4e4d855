// The drum's lesson: it stops at every note, and fingers show what the hands should do.
#include "client/game/drum/taigu_dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/guide_finger.hpp"
#include "engine/widgets/widgets.hpp"

using GuideFinger::kQuick, GuideFinger::kSlow;

namespace {
enum Page { Taigu_Guide_Short = 21, Taigu_Guide_Long, Taigu_Guide_Madly };
constexpr int kNotesToLearn = 3;
}  // namespace

// Stops the lesson once an unjudged note is due. The pause it sets turns later calls away, so the
// caller starts the fingers once for each stop.
bool TaiguDanceController::PauseLessonIfDue(int line, NOTESTATE state) {
  if (!IsLesson() || m_isPause || state != NOTESTATE::NOTESTATE_UNJUDGED || LinesUntilDue(line) > 0)
    return false;
  // Puts the judge line exactly on the note. An update may have carried it past, say to 40.6 for a
  // note at 40, and the note has to wait on the target.
  m_JudgeLine = static_cast<float>(line);
  m_isPause = true;
  strokesWithOneHand = 0;
  StopGuideFingers();
  return true;
}

// Turns a note for both hands into one for the striking hand at the third stroke: some players have only one
// thumb free.
void TaiguDanceController::AllowOneHand() {
  constexpr int kStrokes = 3;
  ShortNote* tap = GetCurrentShortNote(kOnlyKey, kBoth);
  LongNote* hold = tap ? nullptr : GetCurrentLongNote(kOnlyKey, kBoth);
  if (m_PressTag == kBoth || (!tap && !hold) || ++strokesWithOneHand < kStrokes) return;
  int& hands = tap ? tap->noteNum : hold->noteNum;
  // Replaces just the two hand bits: 3 struck with the left hand becomes (3 & ~3) | 1 = 1.
  // OnPressKey judges after this call, so the third stroke itself can already hit.
  hands = (hands & ~kBoth) | m_PressTag;
}

void TaiguDanceController::TeachTap(ShortNote& note) {
  StartRoutine("UpdateGuildFingerShort", &note);
  if (shortcount++ == 0) ShowGuide(Taigu_Guide_Short);
}

void TaiguDanceController::TeachLong(LongNote& note) {
  // Rolls stay out of longcount, so their page comes with each roll, while the page for held notes
  // comes only with the first.
  const bool roll = note.noteNum == kRollNote;
  StartRoutine(roll ? "UpdateGuildFingerMadly" : "UpdateGuildFingerLong", &note);
  if (roll)
    ShowGuide(Taigu_Guide_Madly);
  else if (longcount++ == 0)
    ShowGuide(Taigu_Guide_Long);
}

void TaiguDanceController::EndTeaching(int count, const char* dance) {
  if (!IsLesson() || m_isPause) return;  // the fingers may show the next note already
  HideGuideFingers();
  // The count includes the note that has just ended, so the dancers move when the third one is
  // over.
  if (count != kNotesToLearn) return;
  HideGuide();
  m_Game->AnimateAllDancers(dance);
}

void TaiguDanceController::StopGuideFingers() {
  for (auto* name : {"UpdateGuildFingerShort", "UpdateGuildFingerLong", "UpdateGuildFingerMadly"})
    StopRoutine(name);
}

void TaiguDanceController::HideGuideFingers() {
  // The routines must stop first, or a looping one would show the fingers again at its next step.
  StopGuideFingers();
  ShowGuideFingers(0, 0);
}

void TaiguDanceController::ShowGuideFingers(int hands, int down) {
  for (auto [finger, hand] : {std::pair(m_LeftFinger, kLeft), std::pair(m_RightFinger, kRight)}) {
    Tween::Stop(finger->node);
    finger->node->SetActive(hands & hand);
    GuideFinger::Pose(*finger, down & hand);
  }
}

Routine TaiguDanceController::UpdateGuildFingerShort(Ref<ShortNote> note) {
  SCRIPTED_ROUTINE(TaiguDanceController, UpdateGuildFingerShort, note);
  ShowGuideFingers(note->noteNum, 0);
  co_await Seconds(kQuick);
  // Flips between 3 and 0 until the routine is stopped. The note's number is read anew in each
  // round, so a change made by AllowOneHand shows in the next one.
  for (int down = kBoth;; down ^= kBoth) {
    ShowGuideFingers(note->noteNum, down);
    co_await Seconds(kSlow);
  }
}

Routine TaiguDanceController::UpdateGuildFingerLong(Ref<LongNote> note) {
  SCRIPTED_ROUTINE(TaiguDanceController, UpdateGuildFingerLong, note);
  ShowGuideFingers(note->noteNum, 0);
  co_await Seconds(kQuick);
  ShowGuideFingers(note->noteNum, kBoth);
  for (auto& finger : {m_LeftFinger, m_RightFinger})
    if (finger->IsActive()) GuideFinger::StartPulsing(finger->node);
}

Routine TaiguDanceController::UpdateGuildFingerMadly(Ref<LongNote> note) {
  SCRIPTED_ROUTINE(TaiguDanceController, UpdateGuildFingerMadly, note);
  ShowGuideFingers(note->noteNum, 0);
  // Runs 2, 1, 2 and so on, so the hands take turns until EndRoll stops the routine.
  for (int down = kRight;; down ^= kBoth) {
    co_await Seconds(kQuick);
    ShowGuideFingers(kBoth, down);
  }
}
