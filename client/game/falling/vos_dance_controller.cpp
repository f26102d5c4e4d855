/*
 * Moves the falling notes, plays them in automatic mode, and runs the panel's lights and combo
 * effects. Updates turn chart lines into heights above the keys: taps and bombs borrow pooled
 * objects when they come into view, while holds and slides are built with the chart as chains of
 * segments. Judging sets a note's state and the updates react to it, up to NOTESTATE_OVER, when
 * its objects are hidden or go back to a pool. Note lists must be sorted by line, since the
 * updates stop at the first note beyond sight.
 */
#include "client/game/falling/vos_dance_controller.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/game/falling/music_dance_game.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/widgets/sprite.hpp"

CLASS(VosDanceController, DanceController);
FIELDS(VosDanceController, m_Keys, shortNoteLeftPfb, shortNoteRightPfb, shortNoteBoomPfb, longStartLeftPfb,
       longStartRightPfb, longPointPfb, longLinePfb, longLeftArrowPfb, longRightArrowPfb, m_ComboEffect1,
       m_ComboEffect2, m_ComboEffect3, m_AllComboEffect1, m_AllComboEffect2, m_BG, spritelight, m_StartPos,
       m_PressedKey, m_EffectCamera, m_PressEffecs, m_ShowingEffect, m_RecordKeyTime, m_RecordPosObj,
       m_ReplayKeys, m_NoteObjectsLeft, m_NoteObjectsRight, m_LongStartObjectsLeft, m_LongStartObjectsRight,
       m_BoomObjects, m_Finger, shortcount, movecount, longcount, comboctitime);

using enum DanceKeyIndex;
using enum NOTESTATE;

namespace {

// Indexed by DanceKeyIndex. On either half the lower index lies further right: lanes 3 and 2 are
// at -351 and -117, lanes 7 and 6 at 117 and 351. CreateSegment relies on this for the arrow's
// direction.
constexpr float kLanes[kDanceKeys] = {0, 0, -117, -351, 0, 0, 351, 117}, kKeyRow = -240;
constexpr float kSightAhead = 100, kSightBehind = 32, kOutOfSight = 10000;  // chart lines
constexpr float kCurveDepth = 400;  // units below the keys at which a note would come to rest
constexpr int kRings = 8, kTaps = 50, kHeads = 5, kBombs = 10;
constexpr unsigned kGreatCombo = 100, kComboSound = 2057, kAllComboSound = 2055;

// Returns the automatic player's finger, also the index of its key in m_Keys.
int AutoPlayFinger(DanceKeyIndex key) {
  // m_Keys must therefore hold its keys in this order: entry 1 is Left2, 2 is Right1 and 3 is
  // Right2. Other lanes fall to finger 0.
  return key == DKI_Left2 ? 1 : key == DKI_Right1 ? 2 : key == DKI_Right2 ? 3 : 0;
}

void Hide(Node* part) {
  if (part) part->SetActive(false);
}

}  // namespace

void VosDanceController::OnAwake() {
  SCRIPTED(VosDanceController, OnAwake);
  for (int i = 0; i < kRings; ++i) m_PressEffecs.push_back(OverPanel::AddEffect(kRingEffect));
  if (!m_IsTest) m_RecordPosObj = new Node("RecordPosObj", node);
  m_EffectCamera = OverPanel::Camera2D();
  for (float x : kLanes) m_StartPos.emplace_back(x, kKeyRow, 0);
  for (auto* name : {"SpriteLightL", "SpriteLightR"}) spritelight.push_back(node->Need(name)->Need<Sprite>());

  // Tops a pool up to the count with hidden copies, so that Take has to create objects during play
  // just when a pool runs dry.
  auto fill = [&](Pool& pool, const Ref<Node>& original, int count) {
    while (std::ssize(pool) < count) Hide(pool.emplace_back(Make(original.get(), Vector3(0))).get());
  };
  fill(m_NoteObjectsLeft, shortNoteLeftPfb, kTaps);
  fill(m_NoteObjectsRight, shortNoteRightPfb, kTaps);
  fill(m_LongStartObjectsLeft, longStartLeftPfb, kHeads);
  fill(m_LongStartObjectsRight, longStartRightPfb, kHeads);
  fill(m_BoomObjects, shortNoteBoomPfb, kBombs);
}

void VosDanceController::OnPrepareDatas() {
  SCRIPTED(VosDanceController, OnPrepareDatas);
  m_Finger = dynamic_cast<MusicDanceGame&>(*m_Game).m_Finger;
}

// Positions

// Slows notes down towards the keys, to compensate for some of the panel's perspective.
float VosDanceController::CurvedNoteHeight(float ahead) const {
  // A parabola that meets the straight line at the keys, with the same pace there. At 8 units a
  // line, reach is 100 lines: a note 100 lines ahead is at 1200 instead of 800, a due one at 0,
  // and one 50 lines late at -300 instead of -400. The pace must not be 0.
  const float pace = speed * SpeedRate(), reach = 2 * kCurveDepth / pace;
  return 0.5f * (pace / reach) * (reach + ahead) * (reach + ahead) - kCurveDepth;
}

float VosDanceController::NoteHeight(float ahead) const {
  const float straight = speed * SpeedRate() * ahead;
  // The curve bottoms out at -400, reach lines behind the keys, and would rise again after that,
  // so the straight line takes over from there. At 8 units a line that is 100 lines behind.
  return straight < -2 * kCurveDepth ? straight : CurvedNoteHeight(ahead);
}

Vector3 VosDanceController::PositionAboveKey(DanceKeyIndex key, float height) const {
  return m_StartPos.at(static_cast<std::size_t>(key)) + Vector3(0, height, 0);
}

// Objects

Node* VosDanceController::Make(Node* original, Vector3 pos) {
  Node* copy = PrefabManager::Instantiate(original, node);
  copy->SetLocalPosition(pos);
  copy->SetActive(true);
  return copy;
}

Node* VosDanceController::Take(Pool& pool, Node* original) {
  if (pool.empty()) return Make(original, Vector3(0));
  // Holds the object while it leaves the pool; the caller must keep it from then on.
  const Ref<Node> first = pool.front();
  pool.erase(pool.begin());
  first->SetActive(true);
  return &*first;
}

Node* VosDanceController::CreateLongStartLeft(Vector3 pos) {
  SCRIPTED(VosDanceController, CreateLongStartLeft, pos);
  return Make(longStartLeftPfb.get(), pos);
}

Node* VosDanceController::CreateLongStartRight(Vector3 pos) {
  SCRIPTED(VosDanceController, CreateLongStartRight, pos);
  return Make(longStartRightPfb.get(), pos);
}

Node* VosDanceController::CreateLeftArrow(Vector3 pos) {
  SCRIPTED(VosDanceController, CreateLeftArrow, pos);
  return Make(longLeftArrowPfb.get(), pos);
}

Node* VosDanceController::CreateRightArrow(Vector3 pos) {
  SCRIPTED(VosDanceController, CreateRightArrow, pos);
  return Make(longRightArrowPfb.get(), pos);
}

Node* VosDanceController::CreateLongPoint(Vector3 pos) {
  SCRIPTED(VosDanceController, CreateLongPoint, pos);
  return Make(longPointPfb.get(), pos);
}

Node* VosDanceController::CreateLongLine(Vector3 p1, Vector3 p2) {
  SCRIPTED(VosDanceController, CreateLongLine, p1, p2);
  // Points in different lanes give a lying line, others an upright one. It is placed midway: from
  // x -351 to -117 it sits at -234 and is 234 long.
  const bool across = p1.x != p2.x;
  Node* line = Make(longLinePfb.get(), (p1 + p2) / 2.0f);
  line->SetLocalAngles({0, 0, across ? 90 : 0});
  line->Need<Sprite>()->SetHeight(static_cast<int>(std::abs(across ? p2.x - p1.x : p2.y - p1.y)));
  return line;
}

// Taps and bombs get pooled objects when they come into view.

void VosDanceController::CreateShortNote(ShortNote* note) {
  SCRIPTED(VosDanceController, CreateShortNote, note);
}

// Used both to take and to return an object, so that it goes back among those of its own look.
VosDanceController::Pool& VosDanceController::NotePoolOf(const ShortNote& note) {
  if (note.noteNum == kBombNote) return m_BoomObjects;
  return IsLeftKey(note.keyIndex) ? m_NoteObjectsLeft : m_NoteObjectsRight;
}

void VosDanceController::UpdateShortNotes(const ShortNotes& notes) {
  SCRIPTED(VosDanceController, UpdateShortNotes, notes);
  for (auto& note : notes) {
    if (LinesUntilDue(note->noteLine) > kSightAhead) break;
    // May set m_JudgeLine back to this note's line, so it comes before the placing below.
    if (PauseLessonIfDue(note->noteLine, note->notestate)) TeachTap(*note);
    // A judged note is over at once, whereas a missed one falls on until it is rateLine.at(kSight)
    // lines behind.
    if (note->notestate == NOTESTATE_JUDGED ||
        (note->notestate == NOTESTATE_MISSED && -LinesUntilDue(note->noteLine) > rateLine.at(kSight))) {
      note->notestate = NOTESTATE_OVER;
      EndTeachingTap();
    }
    if (note->notestate != NOTESTATE_OVER) {
      UpdateTapNote(*note);
    } else if (note->noteObj) {
      Hide(NotePoolOf(*note).emplace_back(note->noteObj).get());
      // Cleared because the pool may now lend the object to another note, and so that it is not
      // returned twice.
      note->SetObj(nullptr, nullptr);
    }
  }
}

void VosDanceController::UpdateTapNote(ShortNote& note) {
  const bool isBomb = note.noteNum == kBombNote;
  if (!note.noteObj) {
    auto& original = isBomb                     ? shortNoteBoomPfb
                     : IsLeftKey(note.keyIndex) ? shortNoteLeftPfb
                                                : shortNoteRightPfb;
    note.SetObj(Take(NotePoolOf(note), original.get()), nullptr);
  }
  note.noteObj->SetLocalPosition(PositionAboveKey(note.keyIndex, NoteHeight(LinesUntilDue(note.noteLine))));
  // Automatic play presses on the first update at or after the note's line and leaves bombs alone.
  // Press and release follow in one go, so the finger is free for the next note.
  if (!m_Auto || isBomb || note.notestate != NOTESTATE_UNJUDGED || LinesUntilDue(note.noteLine) > 0) return;
  const int finger = AutoPlayFinger(note.keyIndex);
  PressKey(finger, m_Keys.at(finger).get());
  ReleaseKey(finger, m_Keys.at(finger).get());
}

// Holds and slides are created with the chart. Loops, not recursion: chains in charts from outside could
// overflow the stack.

void VosDanceController::CreateLongNotes(const LongNotes& notes, int i) {
  SCRIPTED(VosDanceController, CreateLongNotes, notes, i);
  for (auto& note : notes) {
    CreateLongNote(note.get());
    note->setVisible(false);
  }
}

void VosDanceController::CreateLongNote(LongNote* note) {
  SCRIPTED(VosDanceController, CreateLongNote, note);
  for (; note; note = note->NextNote()) CreateSegment(*note);
}

void VosDanceController::CreateSegment(LongNote& note) {
  const DanceKeyIndex key = note.keyIndex;
  auto waitingAt = [&](DanceKeyIndex lane, int line) {
    return PositionAboveKey(lane, speed * SpeedRate() * (static_cast<float>(line) + kOutOfSight));
  };
  const Vector3 start = waitingAt(key, note.startLine);
  note.notestate = NOTESTATE_UNJUDGED;
  // The line at which the head is drawn; UpdateSegment moves it on while the note is held.
  judgedLines[&note] = static_cast<float>(note.startLine);

  if (!note.lastLongNote) {
    note.SetNoteObj(IsLeftKey(key) ? CreateLongStartLeft(start) : CreateLongStartRight(start));
  } else if (!IsSlideStep(&note) || !note.nextLongNote) {
    const DanceKeyIndex from = note.lastLongNote->keyIndex;
    // Within one half the lower index is to the right, so lane 3 to 2 gives a right arrow and 6 to
    // 7 a left one. Across the halves the starting side decides.
    const bool rightwards = IsLeftKey(key) == IsLeftKey(from) ? key < from : IsLeftKey(from);
    if (!IsSlideStep(&note))
      note.SetPointObj2(CreateLongPoint(start));
    else if (key != from)
      note.SetArrowObj(rightwards ? CreateRightArrow(start) : CreateLeftArrow(start));
    note.SetLineObj2(CreateLongLine(start, waitingAt(from, note.startLine)));
  }
  // Shorter segments have no bar. Bar and end point stop one line before the end, as in
  // PlaceSegment: a hold from 100 to 148 has its end point at 147.
  if (note.endLine > note.startLine + kStepLines) {
    const Vector3 end = waitingAt(key, note.endLine - 1);
    note.SetPointObj1(CreateLongPoint(end));
    note.SetLineObj1(CreateLongLine(end, start));
  }
}

void VosDanceController::UpdateLongNotes(const LongNotes& notes, int key) {
  SCRIPTED(VosDanceController, UpdateLongNotes, notes, key);
  // Comes before the loop, so that a finger ends its old hold before it presses a new head.
  if (m_Auto) AutoRelease(key);
  for (auto& note : notes) {
    // Precedes the sight check, so the first note beyond sight is made visible too, while its
    // parts still wait far away.
    if (LinesUntilDue(note->startLine) > -kSightAhead) note->setVisible(true);
    TeachLong(*note);
    if (LinesUntilDue(note->startLine) > kSightAhead) break;
    UpdateLongNote(note.get());
    if (!m_Auto || note->notestate != NOTESTATE_UNJUDGED || LinesUntilDue(note->startLine) > 0) continue;
    const int finger = AutoPlayFinger(note->keyIndex);
    ReleaseKey(finger, m_Keys.at(finger).get());
    PressKey(finger, m_Keys.at(finger).get());
  }
}

void VosDanceController::AutoRelease(int key) {
  LongNote* held = m_CurrentLongNotes.at(key).get();
  if (!held || held->notestate != NOTESTATE_INJUDGE || LinesUntilDue(held->endLine) > 0) return;
  const int finger = AutoPlayFinger(held->keyIndex);
  if (!held->nextLongNote) return ReleaseKey(finger, m_Keys.at(finger).get());
  const int next = AutoPlayFinger(held->nextLongNote->keyIndex);
  // Out before in, as in HandleTouch: moving out makes the next segment current, and moving in
  // continues it with the finger of the next key.
  MoveOutKey(finger, m_Keys.at(finger).get());
  MoveInKey(next, m_Keys.at(next).get());
}

void VosDanceController::UpdateLongNote(LongNote* note) {
  SCRIPTED(VosDanceController, UpdateLongNote, note);
  LongNote* segment = note;
  while (segment->nextLongNote) segment = segment->NextNote();
  for (; segment != note; segment = segment->LastNote()) UpdateSegment(*segment);
  UpdateSegment(*note);
}

void VosDanceController::UpdateSegment(LongNote& note) {
  // Its head has gone back to a pool and may serve another note, so it must not be moved.
  if (note.notestate == NOTESTATE_OVER) return;
  const float past = -LinesUntilDue(note.endLine);
  // The limit shrinks as the rate grows: 32 lines at rate 1, 16 at rate 2. Judged segments go as
  // soon as their end is reached.
  if (past > kSightBehind / SpeedRate() || (note.notestate == NOTESTATE_JUDGED && past >= 0))
    return FinishSegment(note);
  float& judgedLine = judgedLines[&note];
  if (note.notestate == NOTESTATE_INJUDGE) {
    // Keeps the head at the keys by moving its line along with the song, up to the segment's end.
    // If a hold from 100 to 148 is pressed at 97, its head falls on until 100 and then stays; at
    // 120 the bar covers the 27 lines up to 147.
    if (judgedLine < m_JudgeLine && past <= 0) judgedLine = m_JudgeLine;
    if (!note.noteObj)
      note.SetNoteObj(IsLeftKey(note.keyIndex) ? Take(m_LongStartObjectsLeft, longStartLeftPfb.get())
                                               : Take(m_LongStartObjectsRight, longStartRightPfb.get()));
  }
  PlaceSegment(note, judgedLine);
}

void VosDanceController::PlaceSegment(LongNote& note, float headLine) {
  const DanceKeyIndex key = note.keyIndex;
  const float head = NoteHeight(headLine - m_JudgeLine);
  if (note.noteObj) {  // a slide's head lies level with its arrow
    const bool slides = note.nextLongNote && headLine + kStepLines == static_cast<float>(note.endLine);
    note.noteObj->SetLocalPosition(
        PositionAboveKey(key, slides ? NoteHeight(headLine + 1 - m_JudgeLine) : head));
  }
  if (Node* bar = note.LineObject1()) {
    const float top = CurvedNoteHeight(LinesUntilDue(note.endLine - 1));
    bar->SetActive(top > head);
    // A head past the top gives 0, and the upper bound keeps the conversion to int from
    // overflowing.
    bar->Need<Sprite>()->SetHeight(static_cast<int>(std::clamp(top - head, 0.0f, 1e9f)));
    bar->SetLocalPosition(PositionAboveKey(key, (head + top) / 2));
  }
  if (note.pointObj1)
    note.pointObj1->SetLocalPosition(PositionAboveKey(key, NoteHeight(LinesUntilDue(note.endLine - 1))));

  if (note.notestate == NOTESTATE_INJUDGE) {
    for (Node* part : {note.LineObject2(), note.PointObject2(), note.ArrowObject()}) Hide(part);
    return;
  }
  // lastLongNote is set here, because CreateSegment gives this line just to segments that follow
  // another.
  if (note.lineObj2)
    note.lineObj2->SetLocalPosition(
        (PositionAboveKey(note.lastLongNote->keyIndex, head) + PositionAboveKey(key, head)) / 2.0f);
  for (Node* part : {note.PointObject2(), note.ArrowObject()})
    if (part) part->SetLocalPosition(PositionAboveKey(key, head));
}

void VosDanceController::FinishSegment(LongNote& note) {
  note.notestate = NOTESTATE_OVER;
  for (Node* part : {note.NoteObject(), note.LineObject1(), note.LineObject2(), note.PointObject1(),
                     note.PointObject2(), note.ArrowObject()})
    Hide(part);
  if (note.noteObj) {
    (IsLeftKey(note.keyIndex) ? m_LongStartObjectsLeft : m_LongStartObjectsRight).push_back(note.noteObj);
    note.SetNoteObj(nullptr);
  }
  EndTeachingLong(note);
}

// The panel's lights

void VosDanceController::OnLateUpdate() {
  SCRIPTED(VosDanceController, OnLateUpdate);
  if (!m_Start) return;
  constexpr float kHalfBeat = kLinesPerBeat / 2.0f, kDimmest = 0.3f;
  const float nearBeat = std::abs(std::fmod(m_JudgeLine, 2 * kHalfBeat) - kHalfBeat) / kHalfBeat;
  const float light = std::min(nearBeat * nearBeat * nearBeat * (1 - kDimmest) + kDimmest, 1.0f);
  for (auto& side : spritelight) side->SetColor({light, light, light, 1});
}

void VosDanceController::HideComboEffects() {
  for (auto& effect : {m_ComboEffect1, m_ComboEffect2, m_ComboEffect3}) effect->HideEffect();
}

void VosDanceController::UpdateScoreComboUI(DanceScore score) {
  SCRIPTED(VosDanceController, UpdateScoreComboUI, score);
  constexpr float kBurstDelay = 0.3f;
  // Tests for exactly 100, so that a growing combo does not restart the effects and the sound. The
  // new background stays until the combo falls to 0.
  if (m_ComboNum == kGreatCombo) {
    m_ComboEffect3->ShowEffect(0);
    m_ComboEffect1->ShowEffectDelay(kBurstDelay, comboctitime);
    m_ComboEffect2->ShowEffect(0);
    m_BG->Need<Sprite>()->SetSprite("mv_bg_01");
    SoundController::Instance->PlaySoundEffect(kComboSound);
  } else if (m_ComboNum == 0) {
    HideComboEffects();
    m_BG->Need<Sprite>()->SetSprite("mw_bg2");
  }
  if (m_ComboNum != 0 && m_ComboNum % kGreatCombo == 0) ReportCombo();
  DanceController::UpdateScoreComboUI(score);
}

bool VosDanceController::CheckAllCombo() {
  SCRIPTED(VosDanceController, CheckAllCombo);
  constexpr float kBangSeconds = 0.5f;
  // The combo effects go in either case; the rest needs a full combo. The second effect is delayed
  // by the 0.5 s given to the first.
  HideComboEffects();
  if (!allcombo) return false;
  m_AllComboEffect1->ShowEffect(kBangSeconds);
  m_AllComboEffect2->ShowEffectDelay(kBangSeconds, 0);
  SoundController::Instance->PlaySoundEffect(kAllComboSound);
  m_Game->OnAllCombo(-1);
  return true;
}
