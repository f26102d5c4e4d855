// Display of bubbles: they pop up, the ring closes, they are held or travel, and return to the pool.
#include "client/game/bubble/bubble_dance_controller.hpp"
#include "engine/widgets/widgets.hpp"

using enum NOTESTATE;

// A circular progress bar.
class RingBar : public ProgressBar {
  void Show() override {
    // A foreground that is missing or is not a Sprite gives null here, and nothing is drawn.
    if (auto* ring = dynamic_cast<Sprite*>(Foreground().get())) ring->SetFillAmount(Value());
  }
};
CLASS(RingBar, ProgressBar);

namespace {

constexpr Vector2 kChartSize{512, 384}, kFieldSize{960, 600}, kFieldTopLeft{-480, 280};
constexpr float kPathLead = 12;  // lines by which the drawn path is ahead of the note's head
constexpr float kLingering = 2;  // lines that a long note stays after its end
constexpr float kSettled = 164, kRingOpen = 257, kRingClosed = 107;

// Earlier notes are in front. Layers within one note:
enum Layer { kPath, kMarker, kBar, kBubble, kRing, kLayers };
int Depth(int line, Layer layer) { return layer - std::clamp(line, 0, 1 << 20) * kLayers; }

void Resize(Widget* widget, float size) { widget->SetSize(static_cast<int>(size), static_cast<int>(size)); }
void Resize(const Ref<Node>& object, float size) { Resize(object->Need<Widget>(), size); }
void Fade(const Ref<Node>& object, float alpha) { object->Need<Widget>()->SetAlpha(Clamp01(alpha)); }
void Turn(const Ref<Node>& object, float degrees) { object->SetLocalAngles({0, 0, degrees}); }

// Two equal points have no direction, so they count as pointing straight down.
float Heading(Vector3 way) { return way == Vector3(0) ? -90 : glm::degrees(std::atan2(way.y, way.x)); }

// Pops up with overshoot, then settles.
float BubbleSize(float ahead) {
  // The three pieces meet without a jump: 102 at 16 lines ahead, 200 at 12, 148 at 10, and 164
  // from 8 on.
  if (ahead > 12) return (ahead - 12) * -98 / 4 + 200;
  if (ahead > 10) return (ahead - 10) * 52 / 2 + 148;
  return ahead > 8 ? (ahead - 8) * -16 / 2 + kSettled : kSettled;
}

// Returns a value that goes from 1 to 0 and back within `period`.
float TriangleWave(float line, float period) { return std::abs(std::fmod(line, period) / (period / 2) - 1); }

}  // namespace

// Maps chart coordinates, whose y grows downwards, to local ones, whose y grows upwards. The scale
// is 1.875 across and 1.5625 down, so the chart's middle (256, 192) lands at (-480 + 480, 280 -
// 300) = (0, -20).
Vector3 BubbleDanceController::GetNotesPos(float x, float y) {
  SCRIPTED(BubbleDanceController, GetNotesPos, x, y);
  return Vector3(kFieldTopLeft + Vector2(x, -y) * kFieldSize / kChartSize, 0);
}

// Updates bubble, ring and finger until the note is due.
template <class Note>
void BubbleDanceController::AnimateApproach(Note& note, float ahead) {
  constexpr float kSpin = 480, kFingerLead = 2;
  if (ahead > 0 && ahead <= kClosing) ShowGuideFingerAt(note);
  if (ahead < kFingerLead && !IsLesson()) SetGuideFingerDown(note.fingerObj, true);
  // From the due line on, the callers decide what happens to the ring: taps keep it and turn it
  // back, long notes hide it.
  if (ahead <= 0) return;
  Resize(note.noteObj, BubbleSize(ahead));
  // The ring is invisible up to 16 lines ahead, half visible at 12 and fully visible from 8 on.
  Fade(note.judgeObj, (16 - ahead) / 8);
  // Before closing starts, the ring grows by 16 per line, from 193 at 16 lines ahead to 257 at 12,
  // and then waits at that size.
  if (ahead > kClosing) return Resize(note.judgeObj, kRingOpen - std::max(ahead - 12, 0.0f) * 64 / 4);
  // Falls from 1 at kClosing to 0 at the due line, so the size continues from 257 and ends at 107.
  // The exponent below 1 makes the ring close slowly at first and faster towards the end: halfway,
  // open is about 0.59 and the size about 196.
  const float open = std::pow(ahead / kClosing, 0.75f);
  Resize(note.judgeObj, (kRingOpen - kRingClosed) * open + kRingClosed);
  Turn(note.judgeObj, kSpin * open);
}

// Taps

void BubbleDanceController::UpdateShortNotes(const ShortNotes& notes) {
  SCRIPTED(BubbleDanceController, UpdateShortNotes, notes);
  constexpr float kSpinBack = 240;
  if (m_isPause) return;
  for (auto& note : notes) {
    if (note->notestate == NOTESTATE_OVER) continue;
    PauseLessonAt(*note);
    const float ahead = LinesUntilDue(note->noteLine);
    // Relies on notes being sorted by line: the first one beyond the preview ends the loop, and
    // those after it are not looked at.
    if (ahead > static_cast<float>(m_PreviewLine)) break;
    const bool hit = note->notestate == NOTESTATE_JUDGED, missed = note->notestate == NOTESTATE_MISSED;
    // A miss stays longer by the hit window, because its fade below starts only when that window
    // has passed.
    if ((hit && -ahead > kFading) || (missed && -ahead > HitWindow() + kFading)) {
      FinishNote(*note);
      continue;
    }
    // Objects are taken from the pools when the note first comes into the preview, and the steps
    // below need them.
    if (!note->noteObj) Show(*note);
    // This fade counts from the line of the hit, not from the due line.
    if (hit) Fade(note->noteObj, 1 - (m_JudgeLine - note->judgedLine) / kFading);
    // Gives 1 when the hit window ends and 0 kFading lines later, which is when the check above
    // removes the note. AnimateApproach does not undo it, as it returns before its own fade once
    // the note is due.
    if (missed)
      for (auto& part : {note->noteObj, note->judgeObj}) Fade(part, 1 + (ahead + HitWindow()) / kFading);
    AnimateApproach(*note, ahead);
    // The angle starts at 0, where AnimateApproach left it, and turns the other way from there.
    if (ahead <= 0) {
      Resize(note->judgeObj, kRingClosed);
      Turn(note->judgeObj, ahead / kClosing * kSpinBack);
    }
    if (m_Auto) AutoPlay(*note);
  }
}

void BubbleDanceController::Show(ShortNote& note) {
  note.SetObj(TakeFromPool(m_NoteObjects, shortNotePfb, Depth(note.noteLine, kBubble)),
              TakeFromPool(m_NoteJudgeObjects, shortNoteJudgePfb, Depth(note.noteLine, kRing)));
  // TakeFromPool does not reset the position, so a reused object would otherwise appear where its
  // last note was.
  for (auto& part : {note.noteObj, note.judgeObj})
    part->SetLocalPosition(GetNotesPos(note.notePos.x, note.notePos.y));
}

// Counts hits and misses alike. The state set here makes UpdateShortNotes skip the note from now
// on, so it is neither counted nor returned twice.
void BubbleDanceController::FinishNote(ShortNote& note) {
  ++shortcount;
  if (IsLesson()) Praise(note);
  note.notestate = NOTESTATE_OVER;
  ReturnToPool(m_NoteObjects, note.noteObj);
  ReturnToPool(m_NoteJudgeObjects, note.judgeObj);
  ReturnToPool(m_FingerObjects, note.fingerObj);
  // The pooled objects may go to another note next, so this one must drop its references to them.
  note.SetObj(nullptr, nullptr);
  note.SetFinger(nullptr);
}

// Holds and slides

void BubbleDanceController::UpdateLongNotes(const LongNotes& notes, int key) {
  SCRIPTED(BubbleDanceController, UpdateLongNotes, notes, key);
  for (auto& note : notes) {
    // Needs the list sorted by startLine, as it stops at the first note beyond the preview.
    if (LinesUntilDue(note->startLine) > static_cast<float>(m_PreviewLine)) break;
    IsSlide(*note) ? UpdateLongNote(note.get()) : UpdateHoldNote(note.get());
  }
}

// A note still in NOTESTATE_INJUDGE is kept even past its end, until it has a result.
// NOTESTATE_OVER gives false, so FinishNote does not run a second time.
bool BubbleDanceController::IsLongNoteFinished(const LongNote& note) const {
  return (note.notestate == NOTESTATE_JUDGED || note.notestate == NOTESTATE_MISSED) &&
         LinesUntilDue(note.endLine) < -kLingering;
}

void BubbleDanceController::FinishNote(LongNote& note) {
  const bool slide = IsSlide(note);
  ++(slide ? longcount : holdcount);
  if (IsLesson()) Praise(note);
  note.notestate = NOTESTATE_OVER;
  // Clears the note's reference and returns the object in one step. Parts that this kind of note
  // lacks are null, which ReturnToPool ignores.
  auto detach = [](Objects& pool, Ref<Node>& part) { ReturnToPool(pool, std::exchange(part, nullptr)); };
  // Must name the same pools as ShowHoldNote and ShowSlideNote, or a hold's object would later be
  // handed to a slide.
  detach(slide ? m_LongNoteObjects : m_HoldNoteObjects, note.noteObj);
  detach(slide ? m_LongJudgeObjects : m_HoldJudgeObjects, note.judgeObj);
  detach(m_HoldBarObjects, note.holdBarObj);
  detach(m_LongStartObjects, note.startObj);
  detach(m_LongEndObjects, note.endObj);
  detach(m_FingerObjects, note.fingerObj);
  detach(m_FingerObjects, note.fingerObj2);
  for (auto& line : std::exchange(note.lineObjs, {})) ReturnToPool(m_LongLineObjects, line);
  for (auto& point : std::exchange(note.pointObjs, {})) ReturnToPool(m_LongPointObjects, point);
}

void BubbleDanceController::UpdateHoldNote(LongNote* note) {
  SCRIPTED(BubbleDanceController, UpdateHoldNote, note);
  PauseLessonAt(*note);
  if (IsLongNoteFinished(*note)) FinishNote(*note);
  // Has to come before the display step: FinishNote has just cleared noteObj, and the next line
  // would take new objects for a finished note.
  if (note->notestate == NOTESTATE_OVER) return;
  if (!note->noteObj) ShowHoldNote(*note);
  AnimateApproach(*note, LinesUntilDue(note->startLine));
  if (LinesUntilDue(note->startLine) <= 0) note->judgeObj->SetActive(false);
  UpdateHoldBar(*note);
  if (note->notestate == NOTESTATE_INJUDGE) JudgeHold(*note);
  if (m_Auto) AutoPlay(*note);
}

void BubbleDanceController::ShowHoldNote(LongNote& note) {
  note.SetNoteObj(TakeFromPool(m_HoldNoteObjects, holdNotePfb, Depth(note.startLine, kBubble)));
  note.SetJudgeObj(TakeFromPool(m_HoldJudgeObjects, holdJudgePfb, Depth(note.startLine, kRing)));
  note.SetHoldObj(TakeFromPool(m_HoldBarObjects, holdBarPfb, Depth(note.startLine, kBar)));
  for (auto& part : {note.noteObj, note.judgeObj, note.holdBarObj})
    part->SetLocalPosition(PathPoint(note, 0));
  // TakeFromPool switches objects on, but the bar must wait until UpdateHoldBar finds the note
  // held or due.
  note.holdBarObj->SetActive(false);
}

void BubbleDanceController::UpdateHoldBar(LongNote& note) {
  constexpr float kFullEarly = 2;  // chart lines by which the bar is full before the end
  constexpr float kLeastBar = 175, kBarSwell = 130, kLeastBubble = 148, kBubbleSwell = 32;
  const bool held = note.notestate == NOTESTATE_INJUDGE;
  // A bar that is not held is updated only between start and end; a held one is updated even if
  // the touch came early or the end has passed.
  if (!held && (LinesUntilDue(note.startLine) > 0 || LinesUntilDue(note.endLine) <= 0)) return;
  note.holdBarObj->SetActive(true);
  auto* bar = note.holdBarObj->Need<ProgressBar>();
  // With a Length of 8, the bar is half full 3 lines after the start (3 / 6) and full after 6. The
  // lower bound of 1 keeps the divisor positive for very short holds.
  bar->SetValue(-LinesUntilDue(note.startLine) / std::max(Length(note) - kFullEarly, 1.0f));
  // Once judged or missed, the bar goes on filling but keeps its last size and alpha.
  if (!held && note.notestate != NOTESTATE_UNJUDGED) return;
  bar->SetAlpha(held ? 1 : 0.5f);
  for (Widget* part : {bar->Background(), bar->Foreground()})
    Resize(part, kLeastBar + (held ? TriangleWave(m_JudgeLine + 5, 8) * kBarSwell : 0));
  // Pulses from 180 on even lines to 148 on odd ones. It runs after AnimateApproach, so it
  // replaces the size set there for a hold that was touched early.
  if (held) Resize(note.noteObj, kLeastBubble + TriangleWave(m_JudgeLine, 2) * kBubbleSwell);
}

void BubbleDanceController::UpdateLongNote(LongNote* note) {
  SCRIPTED(BubbleDanceController, UpdateLongNote, note);
  PauseLessonAt(*note);
  if (IsLongNoteFinished(*note)) FinishNote(*note);
  if (note->notestate == NOTESTATE_OVER) return;
  if (!note->noteObj) ShowSlideNote(*note);
  AnimateApproach(*note, LinesUntilDue(note->startLine));
  if (LinesUntilDue(note->startLine) <= 0) {
    note->judgeObj->SetActive(false);
    MoveSlideHead(*note);
  }
  // Runs before the note is due as well, since the path is drawn ahead of the head.
  DrawPath(*note);
  if (note->notestate == NOTESTATE_INJUDGE) MissLateSlide(*note);
  if (m_Auto) AutoPlay(*note);
}

// Returns a point of the path: 0 is the note's start, the others are a slide's points.
Vector3 BubbleDanceController::PathPoint(const LongNote& note, int index) {
  // Index 1 is the first entry of longPos, so valid indexes run from 0 to the number of legs; a
  // larger one makes at() throw.
  const Vector2 place = index == 0 ? note.notePos : note.longPos.at(index - 1);
  return GetNotesPos(place.x, place.y);
}

void BubbleDanceController::ShowSlideNote(LongNote& note) {
  const int line = note.startLine, legs = static_cast<int>(note.longPos.size());
  note.SetNoteObj(TakeFromPool(m_LongNoteObjects, longNotePfb, Depth(line, kBubble)));
  note.SetJudgeObj(TakeFromPool(m_LongJudgeObjects, longJudgePfb, Depth(line, kRing)));
  note.SetStartObj(TakeFromPool(m_LongStartObjects, longStartPfb, Depth(line, kMarker)));
  note.SetEndObj(TakeFromPool(m_LongEndObjects, longEndPfb, Depth(line, kMarker)));
  for (auto& part : {note.noteObj, note.judgeObj, note.startObj}) part->SetLocalPosition(PathPoint(note, 0));
  // Needs at least one point in longPos, as a slide without legs has no PathPoint 1.
  Turn(note.noteObj, Heading(PathPoint(note, 1) - PathPoint(note, 0)));

  Objects lines, points;
  // Leg n joins points n and n + 1. Its marker is a point object, except on the last leg, which
  // uses endObj: three legs make three lines and two points.
  for (int leg = 0; leg < legs; ++leg) {
    const Vector3 from = PathPoint(note, leg), to = PathPoint(note, leg + 1);
    lines.push_back(TakeFromPool(m_LongLineObjects, longLinePfb, Depth(line, kPath)));
    // Start and angle of a line are fixed here; DrawPath later changes only its width.
    lines.back()->SetLocalPosition(from);
    Turn(lines.back(), Heading(to - from));
    if (leg + 1 < legs)
      points.push_back(TakeFromPool(m_LongPointObjects, longPointPfb, Depth(line, kMarker)));
    (leg + 1 < legs ? points.back() : note.endObj)->SetLocalPosition(to);
  }
  note.SetLineObjs(std::move(lines));
  note.SetPointObjs(std::move(points));
}

// Each leg takes the same time, whatever its length.
void BubbleDanceController::MoveSlideHead(LongNote& note) {
  const auto legs = static_cast<float>(note.longPos.size());
  // Progress in legs, stopped at the end of the path. With 3 legs and a Length of 12, 6 lines
  // after the start give 1.5: halfway from point 1 to point 2.
  const float way = std::min(-LinesUntilDue(note.startLine) / Length(note), 1.0f) * legs;
  // Exactly on the start line the progress is 0, and the next line would give leg -1.
  if (way <= 0) return;
  // Rounding up and subtracting 1 counts a whole number as the end of a leg. At the end of 3 legs
  // this gives leg 2 with a mix of 1, where rounding down would ask for a fourth leg.
  const int leg = static_cast<int>(std::ceil(way)) - 1;
  const Vector3 from = PathPoint(note, leg), to = PathPoint(note, leg + 1);
  const Vector3 place = glm::mix(from, to, way - static_cast<float>(leg));
  note.noteObj->SetLocalPosition(place);
  Turn(note.noteObj, Heading(to - from));
  if (note.fingerObj) note.fingerObj->SetLocalPosition(place + GuideFingerOffset(note.startObj));
}

void BubbleDanceController::DrawPath(LongNote& note) {
  const int legs = static_cast<int>(note.longPos.size());
  // The same measure as in MoveSlideHead, but kPathLead lines earlier and without a limit. With 2
  // legs, a Length of 16 and 4 lines to go, it is (12 - 4) / 16 * 2 = 1: the first leg is
  // complete, the second still hidden.
  const float way = (kPathLead - LinesUntilDue(note.startLine)) / Length(note) * static_cast<float>(legs);
  for (int leg = 0; leg < legs; ++leg) {
    const Ref<Node>&line = note.lineObjs.at(leg),
          &marker = leg + 1 < legs ? note.pointObjs.at(leg) : note.endObj;
    // The drawn share of this leg; zero or less means that the path has not reached it yet.
    const float drawn = std::min(way - static_cast<float>(leg), 1.0f);
    line->SetActive(drawn > 0);
    marker->SetActive(drawn > 0);
    if (drawn <= 0) continue;
    const Vector3 from = PathPoint(note, leg), tip = glm::mix(from, PathPoint(note, leg + 1), drawn);
    // The marker rides on the growing tip and comes to rest at the leg's end, where the next leg
    // begins.
    marker->SetLocalPosition(tip);
    line->Need<Widget>()->SetWidth(static_cast<int>(glm::distance(from, tip)));
  }
}
