/*
 * Runs the drum's lane, from making the notes to judging the strokes. Each update places the notes
 * by their distance from m_JudgeLine, and touches, recordings and automatic play all reach
 * OnPressKey, which keeps the hands that are down in m_PressTag. Outside a roll CheckKeyRate
 * compares these hands and the distance with the current note, and CheckLongKeyPressed then
 * follows a held note to its end. During a roll each press simply counts, and the roll's end leads
 * to the show time. A note's state moves from unjudged, for held notes and rolls through in-judge,
 * to judged or missed.
 */
#include "client/game/drum/taigu_dance_controller.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(TaiguDanceController, DanceController);
FIELDS(TaiguDanceController, m_NotePfbs, m_LinePfbs, m_EndPfbs, m_Center, m_NotesContainer, m_LeftBtn,
       m_RightBtn, m_MadlyHits, m_LeftGuChui, m_RightGuChui, m_MadlyHitComb, m_MadlyHitBar,
       m_MadlyHitBGEffect, m_FlyEffects, m_MadlyHitAnim, m_MadlyHitEffect, m_ComboEffect, m_Effect1,
       m_Effect2, m_LeftFinger, m_RightFinger, m_PressTag, rateLine, m_InMadly, m_ComboMadly,
       m_MadlyHitProgress, m_IncreaseProgress, m_LastMadlyHitTime, shortcount, longcount,
       lastautomadlyhitline, automadlyhittimes, showTimeNum, lastNum1, curFlyIndex);

using enum DanceScore;
using enum NOTESTATE;

namespace {

constexpr int kHits = 378, kNoHits = 412;

// What sets one kind of note apart: its number in the chart, its sound, and whether a hit shows
// m_Effect2 instead of m_Effect1.
struct NoteKind {
  int number;
  unsigned sound;
  bool isBig;
};
// Kinds in the order of the template's lists.
constexpr NoteKind kKinds[] = {{1, 2042, false},         {2, 2044, false},  {3, 2047, true},
                               {4, 2043, false},         {5, 2045, false},  {6, 2048, true},
                               {kRollNote, 2042, false}, {17, 2044, false}, {18, 2042, false}};

// Returns how a note looks and sounds. Unknown numbers get the plain note of their hands.
const NoteKind& NoteKindOf(int number) {
  auto* known = std::ranges::find(kKinds, number, &NoteKind::number);
  // The low two bits choose among the first four entries: 22 & 3 = 2 gives (2 + 3) % 4 = 1, the
  // entry of number 2, and 20 & 3 = 0 gives 3, the entry of number 4.
  return known != std::end(kKinds) ? *known : kKinds[((number & 3) + 3) % 4];
}

// OnPressKey writes these values into recordings and UpdateHitKeys reads them back, so a change
// here must keep both in step and would make older recordings play wrongly.
enum RecordedKey { kLeftDown = 1, kLeftUp = 3, kRightDown = 4, kRightUp = 6 };

constexpr unsigned kHoldSound = 2046, kRollSound = 2042;
// A note appears 100 lines before it is due. One that nobody hits slides on and vanishes 32 lines
// behind the target.
constexpr float kSightAhead = 100, kSightBehind = 32;  // chart lines
constexpr float kHitSeconds = 0.4f, kAutoSeconds = 0.2f, kShowSeconds = 9;
constexpr int kUsualRank = 30, kComboStep = 50, kGreatCombo = 100;
constexpr int Taigu_Guide_Finish = 24;

void PlaySound(unsigned id) { SoundController::Instance->PlaySoundEffect(id); }

}  // namespace

void TaiguDanceController::OnAwake() {
  SCRIPTED(TaiguDanceController, OnAwake);
  m_MadlyHits->SetActive(false);
  m_MadlyHitBar->node->SetActive(false);
  // Both buttons share one handler, which tells them apart by the node it receives.
  for (auto& button : {m_LeftBtn, m_RightBtn}) {
    Listener::Get(button.get())->SetPress({this, &TaiguDanceController::OnPressKey});
    SecondTaps::AllowQuickTaps(button.get());
  }
  m_MadlyHitAnim = m_MadlyHitComb->node->Get<ClipPlayer>();
  m_MadlyHitEffect = m_MadlyHits->Get<EffectTarget>();
}

void TaiguDanceController::OnPrepareDatas() {
  SCRIPTED(TaiguDanceController, OnPrepareDatas);
  const int rank = m_IsTest ? kUsualRank : Helper::GetGlobalConfig("TAIKO_HIT_RANK");
  // Integer division: 120 beats at a rank of 30 ask for 4 strokes, each worth 0.25 of the bar. A
  // rank below 1 is replaced before it can divide, and a tempo below the rank gives 0 strokes,
  // which the next line raises to 1.
  const int strokes = IsLesson() ? 5 : static_cast<int>(m_Bpm) / (rank < 1 ? kUsualRank : rank);
  m_IncreaseProgress = 1 / static_cast<float>(std::max(strokes, 1));
  if (m_IsReplay)  // only the recording presses the buttons
    for (auto& button : {m_LeftBtn, m_RightBtn}) Listener::Get(button.get())->SetEnabled(false);
}

// The lane. Notes are shown only near the target, the earliest in front.

Node* TaiguDanceController::MakeNotePart(const std::vector<Ref<Node>>& originals, int noteNum, int depth) {
  // NoteKindOf returns a reference into kKinds, so the subtraction yields the kind's index. Each
  // list in the template needs an entry for every kind, since at() throws beyond the end.
  Node* part =
      PrefabManager::Instantiate(originals.at(&NoteKindOf(noteNum) - kKinds).get(), m_NotesContainer.get());
  part->Need<Widget>()->SetDepth(depth);
  return part;
}

void TaiguDanceController::CreateShortNote(ShortNote* note) {
  SCRIPTED(TaiguDanceController, CreateShortNote, note);
  note->SetObj(MakeNotePart(m_NotePfbs, note->noteNum, -note->noteLine), nullptr);
  note->noteObj->SetActive(false);
}

void TaiguDanceController::CreateLongNote(LongNote* note) {
  SCRIPTED(TaiguDanceController, CreateLongNote, note);
  // Bar and end take their depth from the last line and the head from the first, so the head lies
  // in front of its own bar.
  note->SetLineObj1(MakeNotePart(m_LinePfbs, note->noteNum, -note->endLine));
  note->SetPointObj1(MakeNotePart(m_EndPfbs, note->noteNum, -note->endLine));
  note->SetNoteObj(MakeNotePart(m_NotePfbs, note->noteNum, -note->startLine));
  note->setVisible(false);
}

void TaiguDanceController::Place(Ref<Node> part, float linesAhead) const {
  // With a positive speed a coming note stands left of the target and reaches x = 0 when it is
  // due. At 5 units per line, 20 lines ahead means x = -100.
  part->SetLocalPosition({-speed * m_SpeedRate * linesAhead, 0, 0});
}

void TaiguDanceController::UpdateShortNotes(const ShortNotes& notes) {
  SCRIPTED(TaiguDanceController, UpdateShortNotes, notes);
  for (auto& note : notes) {
    // This comes before the distance is computed, because a pause moves the judge line back onto
    // the note.
    if (PauseLessonIfDue(note->noteLine, note->notestate)) TeachTap(*note);
    const float ahead = LinesUntilDue(note->noteLine);
    // Relies on notes sorted by line: when one is too far ahead, so are those after it.
    if (ahead > kSightAhead) break;
    if (note->notestate == NOTESTATE_JUDGED || note->notestate == NOTESTATE_MISSED) {
      // Moving on to NOTESTATE_OVER makes EndTeaching run once for each note. The picture of a
      // missed note stays active and slides on.
      note->notestate = NOTESTATE_OVER;
      EndTeaching(shortcount, "yingdao_dance_01");
    }
    Node* picture = &*note->noteObj;
    if (note->notestate == NOTESTATE_UNJUDGED) picture->SetActive(true);
    if (!picture->Active()) continue;
    Place(picture, ahead);
    if (ahead < -kSightBehind) picture->SetActive(false);
    if (m_Auto && note->notestate == NOTESTATE_UNJUDGED && ahead <= 0) AutoPress(note->noteNum, kAutoSeconds);
  }
}

void TaiguDanceController::UpdateLongNotes(const LongNotes& notes, int key) {
  SCRIPTED(TaiguDanceController, UpdateLongNotes, notes, key);
  for (auto& note : notes) {
    if (PauseLessonIfDue(note->startLine, note->notestate)) TeachLong(*note);
    if (LinesUntilDue(note->startLine) > kSightAhead) break;
    UpdateLongNote(note.get());
  }
}

void TaiguDanceController::UpdateLongNote(LongNote* note) {
  SCRIPTED(TaiguDanceController, UpdateLongNote, note);
  if (note->notestate == NOTESTATE_UNJUDGED) note->setVisible(true);
  if (note->noteNum == kRollNote) return UpdateRoll(*note);
  const float left = LinesUntilDue(note->endLine);
  // A note played to its end disappears there, while a missed one stays until its end is 32 lines
  // behind.
  if (note->notestate == NOTESTATE_JUDGED || (note->notestate == NOTESTATE_INJUDGE && left <= 0) ||
      left < -kSightBehind)
    note->setVisible(false);
  if (note->notestate == NOTESTATE_JUDGED || note->notestate == NOTESTATE_MISSED) {
    note->notestate = NOTESTATE_OVER;
    EndTeaching(longcount, "yingdao_dance_02");
  }
  PlaceLongNote(*note);
  if (m_Auto && note->notestate == NOTESTATE_UNJUDGED && LinesUntilDue(note->startLine) <= 0)
    AutoPress(note->noteNum, static_cast<float>(note->endLine - note->startLine) / m_LinePerSecond);
}

// Keeps the head of a held note on the target, while its bar gets shorter.
void TaiguDanceController::PlaceLongNote(LongNote& note) {
  if (!note._setVisible) return;
  const float end = LinesUntilDue(note.endLine), perLine = speed * m_SpeedRate;
  auto* bar = note.lineObj1->Need<Widget>();
  // A waiting note has its full width and a held one only what is left. In other states the width
  // stays, so a missed note slides past in one piece.
  if (note.notestate == NOTESTATE_UNJUDGED)
    bar->SetWidth(static_cast<int>(static_cast<float>(note.endLine - note.startLine) * perLine));
  if (note.notestate == NOTESTATE_INJUDGE) bar->SetWidth(static_cast<int>(end * perLine));
  Place(bar->node, end);
  Place(note.pointObj1, end);
  // The head is placed from the width actually set, so it stays joined to the bar after rounding.
  // With 4 units per line and 15 lines left, the width is 60 and the head stands at 15 - 60 / 4 =
  // 0.
  Place(note.noteObj, end - static_cast<float>(bar->Width()) / perLine);
}

// Rolls

void TaiguDanceController::UpdateRoll(LongNote& note) {
  // A roll begins by itself when it is due, without a stroke. It waits while another roll is still
  // running.
  if (!m_InMadly && note.notestate == NOTESTATE_UNJUDGED && LinesUntilDue(note.startLine) <= 0)
    BeginRoll(note);
  PlaceLongNote(note);
  if (note.notestate != NOTESTATE_INJUDGE) return;
  if (LinesUntilDue(note.endLine) <= 0) return EndRoll(note);
  // Strokes come more than one line apart, right hand first, then in turn.
  if (m_Auto && m_JudgeLine - lastautomadlyhitline > 1) {
    lastautomadlyhitline = m_JudgeLine;
    AutoPress(automadlyhittimes++ % 2 ? kLeft : kRight, kAutoSeconds);
  }
}

void TaiguDanceController::BeginRoll(LongNote& note) {
  note.notestate = NOTESTATE_INJUDGE;
  m_InMadly = true;
  m_ComboMadly = 0;
  m_MadlyHitProgress = 0;
  // The call names the base class on purpose: this class's own version would count a stroke in
  // ShowRollHit.
  DanceController::UpdateScoreComboUI(DS_TaiguHit);  // hides grade and combo, since the panel replaces them
  m_MadlyHits->SetActive(true);
  m_MadlyHitComb->SetText(Helper::GetLanguage(kNoHits));
  m_MadlyHitAnim->Play("ScoreBeat");
  m_MadlyHitBGEffect->ShowEffect(0);
  m_MadlyHitBar->node->SetActive(true);
  m_MadlyHitBar->SetValue(0);
}

void TaiguDanceController::ShowRollHit() {
  constexpr float kFlySeconds = 0.3f, kNearlyFull = 0.9999f;  // sevenths add up to a little less than one
  m_MadlyHitComb->SetText(Format(Helper::GetLanguage(kHits), ++m_ComboMadly));
  m_MadlyHitAnim->Play("ScoreBeat");
  m_MadlyHitEffect->ShowEffect(kHitSeconds);
  m_MadlyHitProgress += m_IncreaseProgress;
  // Sets a full bar to exactly 1, which OnDelayShowTime compares with ==. Strokes beyond a full
  // bar end up here too, so the progress never passes 1.
  if (m_MadlyHitProgress > kNearlyFull) m_MadlyHitProgress = 1;
  m_MadlyHitBar->SetValue(m_MadlyHitProgress);
  m_LastMadlyHitTime = m_MusicTime;
  // Leaving here also keeps the remainder below from dividing by zero. The index goes round the
  // list, so quick strokes use different effects.
  if (m_FlyEffects.empty()) return;
  auto& jingle = m_FlyEffects.at(curFlyIndex);
  curFlyIndex = (curFlyIndex + 1) % static_cast<int>(m_FlyEffects.size());
  jingle->ShowEffect(kFlySeconds);
  jingle->node->Need<TweenPosition>()->Restart();
}

void TaiguDanceController::EndRoll(LongNote& note) {
  constexpr float kBreath = 0.5f;
  // From here on presses are judged again. m_MadlyHitProgress keeps its value until the next roll
  // begins, because OnDelayShowTime still reads it half a second later.
  m_InMadly = false;
  note.notestate = NOTESTATE_JUDGED;
  note.setVisible(false);
  m_MadlyHits->SetActive(false);
  m_MadlyHitComb->SetText("");
  m_MadlyHitBGEffect->HideEffect();
  m_MadlyHitBar->node->SetActive(false);
  if (m_MadlyHitProgress >= 1) m_Center->node->Need<EffectTarget>()->ShowEffect(kBreath);
  CallLater("OnDelayShowTime", kBreath);
  if (!IsLesson()) return;
  HideGuideFingers();
  HideGuide();
}

int TaiguDanceController::CountShowTimes() const {
  const auto song = m_Game->m_SongData->ID();
  return song == DanceSongData::kLesson || song == DanceSongData::kLesson + 1 ? 1 : 2;
}

void TaiguDanceController::OnDelayShowTime() {
  SCRIPTED(TaiguDanceController, OnDelayShowTime);
  ++showTimeNum;
  node->SetActive(false);
  m_PressTag = 0;  // hidden drums get no release events
  // The last argument is true for the final show time: the second one, or the first when the song
  // has just one.
  ReportShowTime(showTimeNum, m_MadlyHitProgress == 1, showTimeNum == 2 || CountShowTimes() == 1);
  CallLater("OnShowTimeFinish", kShowSeconds);
}

void TaiguDanceController::OnShowTimeFinish() {
  SCRIPTED(TaiguDanceController, OnShowTimeFinish);
  // The lane comes back only if another show time is still to follow. After the last it stays
  // hidden.
  if (showTimeNum < CountShowTimes()) node->SetActive(true);
  if (!IsLesson()) return;
  ShowGuide(Taigu_Guide_Finish);
  m_Game->CallLater("DanceFinish", 3);
}

// Buttons

void TaiguDanceController::OnPressKey(Node* go, bool b) {
  SCRIPTED(TaiguDanceController, OnPressKey, go, b);
  if (go != m_LeftBtn.get() && go != m_RightBtn.get()) return;
  const TouchTimeScope then(*this);
  const bool left = go == m_LeftBtn.get();
  const int hand = left ? kLeft : kRight;
  // Updated for presses and releases alike, before any judging, since CheckKeyRate compares the
  // whole set of hands and not just the one that moved.
  m_PressTag = b ? m_PressTag | hand : m_PressTag & ~hand;
  if (auto recorder = Recording())
    recorder->AddSelfHitKey(m_MusicTime, left ? (b ? kLeftDown : kLeftUp) : (b ? kRightDown : kRightUp));
  if (!b) return;
  (left ? m_LeftGuChui : m_RightGuChui)->Play("GuChui");
  // In a roll either hand counts, with no check of timing. Clearing the pause lets a lesson that
  // stopped at the start of the roll go on.
  if (m_InMadly) {
    m_isPause = false;
    PlaySound(kRollSound);
    return UpdateScore(DS_TaiguHit);
  }
  if (IsLesson() && m_isPause) AllowOneHand();
  // A lesson goes on only after a hit, so a wrong stroke leaves it waiting. The fingers keep their
  // last pose until EndTeaching hides them.
  if (CheckKeyRate() && IsLesson()) {
    m_isPause = false;
    StopRoutine("UpdateGuildFingerShort");
    StopRoutine("UpdateGuildFingerLong");
  }
}

void TaiguDanceController::SetButtonPressed(Node* button, bool down) {
  if (!button) return;
  // Calls the handler directly, so it works in a replay too, where the listeners of both buttons
  // are off.
  OnPressKey(button, down);
  button->Need<Button>()->OnPress(down);
}

void TaiguDanceController::PressLeftKey() {
  SCRIPTED(TaiguDanceController, PressLeftKey);
  SetButtonPressed(m_LeftBtn.get(), true);
}

void TaiguDanceController::PressRightKey() {
  SCRIPTED(TaiguDanceController, PressRightKey);
  SetButtonPressed(m_RightBtn.get(), true);
}

void TaiguDanceController::ReleaseLeftKey() {
  SCRIPTED(TaiguDanceController, ReleaseLeftKey);
  // Drops a release still waiting from an earlier AutoPress, which could otherwise cut the next
  // press short.
  CancelCalls("ReleaseLeftKey");
  SetButtonPressed(m_LeftBtn.get(), false);
}

void TaiguDanceController::ReleaseRightKey() {
  SCRIPTED(TaiguDanceController, ReleaseRightKey);
  CancelCalls("ReleaseRightKey");
  SetButtonPressed(m_RightBtn.get(), false);
}

void TaiguDanceController::AutoPress(int hands, float seconds) {
  // Keys still down are let go first, so that each call makes a new stroke. For both hands the
  // left press sets m_PressTag to 1 and the right one to 3, and only then does the note match.
  ReleaseLeftKey();
  ReleaseRightKey();
  if (hands & kLeft) {
    PressLeftKey();
    CallLater("ReleaseLeftKey", seconds);
  }
  if (hands & kRight) {
    PressRightKey();
    CallLater("ReleaseRightKey", seconds);
  }
}

void TaiguDanceController::Replay(std::shared_ptr<DanceRecorder> recorder) {
  SCRIPTED(TaiguDanceController, Replay, recorder);
  DanceController::Replay(recorder);
  while (auto due = recorder->GetSelfHitKeys(m_MusicTime)) {
    // Each record is judged at its own time, as several may fall due within one update.
    const TouchTimeScope then = When(due->time);
    UpdateHitKeys(due);
  }
}

void TaiguDanceController::UpdateHitKeys(std::shared_ptr<Qm::DanceIntRecords> record) {
  SCRIPTED(TaiguDanceController, UpdateHitKeys, record);
  for (int key : record->values) {
    switch (key) {
      case kLeftDown:
        PressLeftKey();
        break;
      case kLeftUp:
        ReleaseLeftKey();
        break;
      case kRightDown:
        PressRightKey();
        break;
      case kRightUp:
        ReleaseRightKey();
        break;
      default:
        LogError(Format("Unknow key :{0}", key));
    }
  }
}

// Judging

DanceScore TaiguDanceController::GetScore(float Line) {
  SCRIPTED(TaiguDanceController, GetScore, Line);
  return Grade(Line, rateLine);
}

bool TaiguDanceController::CheckKeyRate() {
  SCRIPTED(TaiguDanceController, CheckKeyRate);
  auto hits = [&](int noteNum, int line) {
    // The hands must match exactly. With only the left down, 1 differs from 3 and a note for both
    // stays open until the right hand joins.
    return m_PressTag == (noteNum & kBoth) && std::abs(LinesUntilDue(line)) <= rateLine.at(kWindow);
  };
  if (ShortNote* tap = GetCurrentShortNote(kOnlyKey, m_PressTag); tap && hits(tap->noteNum, tap->noteLine)) {
    tap->noteObj->SetActive(false);
    PlayShortNoteEffect(tap);
    UpdateScore(GetScore(std::abs(LinesUntilDue(tap->noteLine))));
    tap->notestate = NOTESTATE_JUDGED;
    return true;
  }
  Ref<LongNote>& current = m_CurrentLongNotes.at(kOnlyKey);
  if (current && current->noteNum == kRollNote) return true;
  LongNote* hold = GetCurrentLongNote(kOnlyKey, m_PressTag);
  if (!hold || !hits(hold->noteNum, hold->startLine)) return false;
  // Closes a held note that is still current, since only one can be followed at a time.
  if (current) current->notestate = NOTESTATE_JUDGED;
  current = hold;
  // CheckLongKeyPressed counts its ticks from the start of the new note.
  lastNum1 = 0;
  PlaySound(kHoldSound);
  PlayLongNoteEffect(hold);
  UpdateScore(GetScore(std::abs(LinesUntilDue(hold->startLine))));
  hold->notestate = NOTESTATE_INJUDGE;
  return true;
}

void TaiguDanceController::CheckLongKeyPressed() {
  SCRIPTED(TaiguDanceController, CheckLongKeyPressed);
  constexpr float kLinesPerTick = 2;
  LongNote* note = m_CurrentLongNotes.at(kOnlyKey).get();
  if (!note || note->noteNum == kRollNote) return;
  if (LinesUntilDue(note->endLine) <= 0) {
    note->notestate = NOTESTATE_JUDGED;
    m_CurrentLongNotes[kOnlyKey] = nullptr;
    return;
  }
  const float held = -LinesUntilDue(note->startLine);
  if (held <= kLinesPerTick || note->notestate != NOTESTATE_INJUDGE) return;
  if (const int tick = static_cast<int>(held / kLinesPerTick); std::exchange(lastNum1, tick) == tick) return;
  // The hands are compared only at a new tick, so a short release between two ticks goes
  // unnoticed. An extra hand also loses the note.
  if (m_PressTag != (note->noteNum & kBoth)) return LongNotesMissed(note, kOnlyKey);
  PlayLongNoteEffect(note);
  UpdateScore(DS_Perfect);
}

// For scripts that need a release noticed at once, not at the next tick.
void TaiguDanceController::CheckLongNote() {
  SCRIPTED(TaiguDanceController, CheckLongNote);
  LongNote* note = m_CurrentLongNotes.at(kOnlyKey).get();
  if (!note || note->noteNum == kRollNote || (note->noteNum & kBoth & ~m_PressTag) == 0) return;
  m_CurrentLongNotes[kOnlyKey] = nullptr;
  if (note->notestate != NOTESTATE_INJUDGE) return;
  // Letting go early loses the note, but a release within the window before its end counts as
  // finished.
  if (LinesUntilDue(note->startLine) < 0 && LinesUntilDue(note->endLine) > rateLine.at(kWindow))
    LongNotesMissed(note, kOnlyKey);
  else
    note->notestate = NOTESTATE_JUDGED;
}

void TaiguDanceController::PlayShortNoteEffect(ShortNote* note) {
  SCRIPTED(TaiguDanceController, PlayShortNoteEffect, note);
  const NoteKind& kind = NoteKindOf(note->noteNum);
  PlaySound(kind.sound);
  (kind.isBig ? m_Effect2 : m_Effect1)->ShowEffect(kHitSeconds);
}

void TaiguDanceController::PlayLongNoteEffect(LongNote* note) {
  SCRIPTED(TaiguDanceController, PlayLongNoteEffect, note);
  (NoteKindOf(note->noteNum).isBig ? m_Effect2 : m_Effect1)->ShowEffect(kHitSeconds);
}

void TaiguDanceController::UpdateScoreComboUI(DanceScore score) {
  SCRIPTED(TaiguDanceController, UpdateScoreComboUI, score);
  if (score == DS_TaiguHit) {
    ShowRollHit();
  } else {
    // The effect starts at exactly 100 and is left alone above that, so it isn't restarted by each
    // hit. A broken combo falls below 100 and hides it.
    if (m_ComboNum == kGreatCombo) m_ComboEffect->ShowEffect(0);
    if (m_ComboNum < kGreatCombo) m_ComboEffect->HideEffect();
    if (m_ComboNum > 0 && m_ComboNum % kComboStep == 0) ReportCombo();
  }
  DanceController::UpdateScoreComboUI(score);
}
