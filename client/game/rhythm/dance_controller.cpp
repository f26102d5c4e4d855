/*
 * Runs what the rhythm modes have in common: it sorts a chart's notes by key, moves a judge line
 * through them in step with the music, and turns hits and misses into scores, combo and feedback.
 * Positions are counted in chart lines, and m_LinePerSecond converts them to seconds. PrepareDatas
 * has to come first, as it sets the tempo, the game and the notes; StartMusic then lets
 * UpdateMusic advance and judge. Derived modes override the hooks for input, drawing and effects.
 * Live scores enter through UpdateScore and recorded ones through UpdateReplayScores, and both end
 * in UpdateCombo and the game's OnGetScore.
 */
#include "client/game/rhythm/dance_controller.hpp"

#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/player/sys_set_manger.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"

CLASS(DanceController, LuaBehaviour);
FIELDS(DanceController, speed, m_IsTest, m_Start, m_Auto, m_IsReplay, m_MusicTime, m_MiniTime, m_MusicOffset,
       m_SpeedRate, m_Bpm, m_LinePerSecond, m_JudgeLine, m_AllBmpNotes, m_Breaks, m_AllShortNotes,
       m_AllLongNotes, m_CurrentLongNotes, rateTime, rateLine, m_ComboNum, m_Combo, m_Scores, m_LastShakeTime,
       m_Game, m_isGuide, m_isNewBee, m_isPause, m_isSmallPaulse, m_FirstShortNote, m_FirstHoldNote,
       m_FirstLongNote, lastNum, allcombo);
METHODS(DanceController, GetBpm);

using enum DanceScore;
using enum NOTESTATE;

namespace {

constexpr float kUsualOffset = 0.08f;
constexpr int kLinesPerTick = 2;      // lines of a hold between judgements
constexpr float kOldestTouch = 0.5f;  // seconds

// The low two bits of noteNum are compared with presstag, and a presstag of 0 accepts any note.
// For example, noteNum 6 has low bits 2, so it matches presstag 2 or 0 but not 1.
bool MatchesPressedHand(int noteNum, int presstag) { return presstag == 0 || (noteNum & 3) == presstag; }

template <class Notes>
const Notes& NotesOfKey(const std::map<int, Notes>& all, int key) {
  // A shared empty list stands in for a key without notes, so callers can loop without a test and
  // the map gains no entry, as it would with operator[].
  static const Notes none;
  auto found = all.find(key);
  return found == all.end() ? none : found->second;
}

// Finds the touch that the interface is handling by its finger and returns when it happened.
// Outside such handling, or if the finger is gone, the caller's own time comes back.
double TimeOfHandledTouch(double otherwise) {
  if (const auto handled = InterfaceCamera::CurrentTouch())
    for (auto& touch : Input::Touches())
      if (touch.finger == handled->id) return touch.time;
  return otherwise;
}

}  // namespace

void DanceController::Wake() {
  LuaBehaviour::Wake();
  // The offset and the test flag are set before OnAwake, so that overrides can already use them.
  m_MusicOffset = Settings::GetFloat("MusicOffset", kUsualOffset);
  m_IsTest = DanceGame::GetNoteTesterSettings().has_value();
  OnAwake();
}

void DanceController::OnDestroy() {
  LuaBehaviour::OnDestroy();
  StopMove();
  m_Game = nullptr;
}

// The chart

void DanceController::SetReplay() {
  SCRIPTED(DanceController, SetReplay);
  m_IsReplay = true;
}

void DanceController::PrepareDatas(Qm::GAMEMODE mode, std::shared_ptr<DanceSongData> songdata, int diff,
                                   DanceGame* game, float speedRate) {
  SCRIPTED(DanceController, PrepareDatas, mode, songdata, diff, game, speedRate);
  // The tempo has to be set before m_JudgeLine is worked out, since that uses m_LinePerSecond.
  SetTempo(songdata->BPM());
  m_MiniTime = songdata->StickTime();
  m_MusicTime = -m_MiniTime - m_MusicOffset;
  // The same formula as in PreUpdateMusic at time 0. With an offset of 0.08 s and 10 lines a
  // second, the line starts at -1.8.
  m_JudgeLine = -1 - m_MusicOffset * m_LinePerSecond;
  m_Scores = game->m_Scores;
  m_Combo = game->m_Combo;
  m_Game = game;
  m_SpeedRate = speedRate;

  std::string text;
  // A replay uses the chart text stored in its recording, if its version has one, so it does not
  // depend on the song's present chart. Lessons and recordings without text fall back to the song.
  auto played = m_IsReplay && !m_isGuide ? GameRecordManager::Instance().CurRecorder() : nullptr;
  if (played && played->recordVer >= GameRecorder::kFirstWithTexts) text = played->GetRecordNotesText();
  if (text.empty()) text = songdata->GetNotesText(mode, diff);
  if (auto recorder = Recording()) recorder->SetRecordNotesText(text);

  // Without a chart the lists stay empty, and the steps below still run.
  if (auto chart = songdata->GetNotesInfo(mode, text)) {
    for (auto& note : chart->GetShorNotes()) AddShortNote(static_cast<int>(note->keyIndex), note);
    for (auto& note : chart->GetLongNotes()) AddLongNote(static_cast<int>(note->keyIndex), note);
    for (auto& note : chart->GetBpmNotes()) AddBpmNote(note);
    for (auto& note : chart->GetBreaks()) AddBreakNote(note);
  }
  // The notes are created before OnPrepareDatas, so an override of that hook finds them in place.
  CreateNotes();
  OnPrepareDatas();
}

void DanceController::AddShortNote(int key, std::shared_ptr<ShortNote> note) {
  SCRIPTED(DanceController, AddShortNote, key, note);
  note->notestate = NOTESTATE_UNJUDGED;
  // Notes keep the order of the chart. The searches and CheckMissKey stop at the first note that
  // lies too far ahead, so within a key the lines must not decrease.
  m_AllShortNotes[key].push_back(std::move(note));
}

void DanceController::AddLongNote(int key, std::shared_ptr<LongNote> note) {
  SCRIPTED(DanceController, AddLongNote, key, note);
  note->notestate = NOTESTATE_UNJUDGED;
  m_AllLongNotes[key].push_back(std::move(note));
}

void DanceController::AddBpmNote(std::shared_ptr<BpmNote> note) {
  SCRIPTED(DanceController, AddBpmNote, note);
  m_AllBmpNotes.push_back(std::move(note));
}

void DanceController::AddBreakNote(std::shared_ptr<BreakNote> note) {
  SCRIPTED(DanceController, AddBreakNote, note);
  m_Breaks.push_back(std::move(note));
}

void DanceController::CreateNotes() {
  SCRIPTED(DanceController, CreateNotes);
  for (int key = 0; key < kDanceKeys; ++key) {
    CreateShortNotes(NotesOfKey(m_AllShortNotes, key));
    if (m_AllLongNotes.contains(key)) CreateLongNotes(m_AllLongNotes[key], key);
  }
}

void DanceController::CreateShortNotes(const ShortNotes& notes) {
  SCRIPTED(DanceController, CreateShortNotes, notes);
  for (auto& note : notes) CreateShortNote(note.get());
}

void DanceController::CreateLongNotes(const LongNotes& notes, int i) {
  SCRIPTED(DanceController, CreateLongNotes, notes, i);
  for (auto& note : notes) CreateLongNote(note.get());
}

float DanceController::GetFirstNoteTime() {
  SCRIPTED(DanceController, GetFirstNoteTime);
  auto& taps = NotesOfKey(m_AllShortNotes, kOnlyKey);
  auto& holds = NotesOfKey(m_AllLongNotes, kOnlyKey);
  int line = !taps.empty() ? taps.front()->noteLine : !holds.empty() ? holds.front()->startLine : 0;
  if (!holds.empty()) line = std::min(line, holds.front()->startLine);
  return static_cast<float>(line) / m_LinePerSecond;
}

// The judge line

void DanceController::SetTempo(unsigned bpm) {
  m_Bpm = bpm;
  // At 120 beats a minute this is twice kLinesPerBeat. Code that changes the tempo should come
  // through here, so that m_Bpm and m_LinePerSecond stay in step.
  m_LinePerSecond = static_cast<float>(bpm) * kLinesPerBeat / 60;
}

// Computes the line directly from the time instead of adding ticks to it, and only moves the
// display: nothing is judged here, so no note can be missed.
void DanceController::PreUpdateMusic(float time) {
  SCRIPTED(DanceController, PreUpdateMusic, time);
  m_JudgeLine = (time - m_MusicOffset) * m_LinePerSecond - 1;
  UpdateNotes();
  OnLateUpdate();
}

void DanceController::StartMusic(float musicoffset) {
  SCRIPTED(DanceController, StartMusic, musicoffset);
  m_MusicTime = -m_MiniTime - musicoffset;
  m_MusicOffset = musicoffset;
  m_Start = true;
  SetTempo(m_Bpm);
  m_JudgeLine = -1 - m_LinePerSecond * musicoffset;
  // lineTime is the real time that belongs to the current m_JudgeLine. TouchTimeScope measures
  // touches against it, so it must be renewed when the line is set.
  lineTime = Time::Real();
  OnStartMusic();
}

void DanceController::OnStartMusic() {
  SCRIPTED(DanceController, OnStartMusic);
  UpdateNotes();
}

void DanceController::UpdateMusic(float musicTime, float tick) {
  SCRIPTED(DanceController, UpdateMusic, musicTime, tick);
  // Input comes before the line moves, so a press is judged before CheckMissKey can count its note
  // as missed. It is also read while the music has not started.
  CheckInput();
  if (!m_Start) return;
  m_MusicTime = musicTime;
  lineTime = m_Game ? m_Game->m_LastTime : Time::Real();
  // A paused lesson holds the line still and judges nothing, although m_MusicTime and lineTime go
  // on.
  if (IsLessonPaused()) return;
  m_JudgeLine = MoveLine(m_JudgeLine, tick);
  UpdateNotes();
  // Finished holds hand over to their next segment here, so CheckMissKey already sees the new
  // current segment in the same update.
  CheckLongKeyPressed();
  CheckMissKey();
  OnLateUpdate();
}

void DanceController::UpdateNotes() {
  for (int key = 0; key < kDanceKeys; ++key) {
    if (auto& taps = NotesOfKey(m_AllShortNotes, key); !taps.empty()) UpdateShortNotes(taps);
    if (auto& holds = NotesOfKey(m_AllLongNotes, key); !holds.empty()) UpdateLongNotes(holds, key);
  }
}

// Ignores the last tempo change, as charts and recordings rely on it.
float DanceController::MoveLine(float startline, float ticktime) {
  SCRIPTED(DanceController, MoveLine, startline, ticktime);
  while (m_AllBmpNotes.size() >= 2) {
    const std::shared_ptr<BpmNote> change = m_AllBmpNotes.front();
    const auto line = static_cast<float>(change->noteLine);
    if (line < startline || line >= startline + ticktime * m_LinePerSecond) break;
    ticktime -= (line - startline) / m_LinePerSecond;
    startline = line;
    SetTempo(static_cast<unsigned>(change->noteBpm));
    m_AllBmpNotes.erase(m_AllBmpNotes.begin());
  }
  return startline + ticktime * m_LinePerSecond;
}

// Moves the line and the music time to the moment of a touch, so that a press is graded by when it
// happened and not by when the frame handled it. The values from before the shift are kept in
// before.
DanceController::TouchTimeScope::TouchTimeScope(DanceController& notes, double realTime)
    : notes(notes), before(notes.m_JudgeLine, notes.m_MusicTime) {
  if (!notes.m_Start || notes.IsLessonPaused()) return;
  // Negative for a touch older than lineTime, and limited to kOldestTouch back. A touch 0.02 s
  // older moves the line back by 1 at 50 lines a second.
  const float later = std::max(static_cast<float>(realTime - notes.lineTime), -kOldestTouch);
  notes.m_JudgeLine += later * notes.m_LinePerSecond;
  notes.m_MusicTime += later;
}

// If no touch is being handled, lineTime itself is passed on and the shift is zero.
DanceController::TouchTimeScope::TouchTimeScope(DanceController& notes)
    : TouchTimeScope(notes, TimeOfHandledTouch(notes.lineTime)) {}

void DanceController::FinishMusic() {
  SCRIPTED(DanceController, FinishMusic);
  // m_Start stays true until the delayed StopMove, so UpdateMusic can still judge the last notes.
  // The method is named by a string, which must follow if StopMove is renamed.
  CallLater("StopMove", 0.5);
}

void DanceController::StopMove() {
  SCRIPTED(DanceController, StopMove);
  m_Start = false;
}

// Judging

DanceScore DanceController::Grade(float lines, const std::vector<float>& windows) {
  // The limits are inclusive and tested from the strictest on: with limits of 1, 2 and 3 lines, a
  // distance of 2 is Great and 3.5 is Bad. A miss never comes from here.
  if (lines <= windows.at(kPerfect)) return DS_Perfect;
  if (lines <= windows[kGreat]) return DS_Great;
  return lines <= windows[kCool] ? DS_Cool : DS_Bad;
}

DanceScore DanceController::GetScore(float time) {
  SCRIPTED(DanceController, GetScore, time);
  // The argument is compared with windows in lines, not seconds. Pass a distance without its sign,
  // as a negative one would be graded Perfect.
  return Grade(time, rateLine);
}

Maybe<ShortNote> DanceController::GetCurrentShortNote(int key, int presstag) {
  SCRIPTED(DanceController, GetCurrentShortNote, key, presstag);
  // In a lesson, notes can only be hit while it is paused.
  if (IsLesson() && !m_isPause) return nullptr;
  const float window = rateLine.at(kWindow);
  for (auto& note : NotesOfKey(m_AllShortNotes, key)) {
    const float ahead = static_cast<float>(note->noteLine) - m_JudgeLine;
    if (ahead > window) break;
    // The first match wins, not the nearest. With the line at 100 and a window of 4, notes on 97
    // and 102 give 97, so quick taps are answered in order.
    if (note->notestate == NOTESTATE_UNJUDGED && std::abs(ahead) < window &&
        MatchesPressedHand(note->noteNum, presstag))
      return note.get();
  }
  return nullptr;
}

Maybe<LongNote> DanceController::GetCurrentLongNote(int key, int presstag) {
  SCRIPTED(DanceController, GetCurrentLongNote, key, presstag);
  if (IsLesson() && !m_isPause) return nullptr;
  LongNote* nearest = nullptr;
  // Starts as the window and shrinks to the best distance so far. With the line at 100 and a
  // window of 8, starts at 95 and 103 give first 5, then 3, so 103 is chosen. A tie keeps the
  // earlier note.
  float least = rateLine.at(kWindow);
  for (auto& note : NotesOfKey(m_AllLongNotes, key)) {
    const float ahead = static_cast<float>(note->startLine) - m_JudgeLine;
    if (note->notestate == NOTESTATE_UNJUDGED && std::abs(ahead) < least &&
        MatchesPressedHand(note->noteNum, presstag) && note->noteNum != kRollNote) {
      nearest = note.get();
      least = std::abs(ahead);
    }
    // Later notes start no nearer than the first one ahead of the line, so the search can end with
    // it.
    if (ahead > 0) break;
  }
  return nearest;
}

void DanceController::SetCurrentLongNote(LongNote* note) {
  SCRIPTED(DanceController, SetCurrentLongNote, note);
  // The slot is chosen by the note's own keyIndex, so a next segment on another lane becomes
  // current there and not on the lane it came from.
  m_CurrentLongNotes.at(static_cast<std::size_t>(note->keyIndex)) = note;
}

void DanceController::CheckMissKey() {
  SCRIPTED(DanceController, CheckMissKey);
  auto isPast = [&, window = rateLine.at(kWindow)](int line) {
    return m_JudgeLine > static_cast<float>(line) + window;
  };
  for (int key = 0; key < kDanceKeys; ++key) {
    for (auto& note : NotesOfKey(m_AllShortNotes, key)) {
      if (!isPast(note->noteLine)) break;
      if (note->notestate != NOTESTATE_UNJUDGED) continue;
      // A bomb is meant to be left alone, so letting it pass scores Perfect, where another tap
      // would be a miss.
      if (note->noteNum == kBombNote) {
        UpdateScore(DS_Perfect);
        note->notestate = NOTESTATE_JUDGED;
      } else {
        UpdateScore(DS_Miss);
        note->OnMiss();
      }
    }
    auto settle = [&](LongNote* note) {
      // Only holds that were never judged are missed here. Those in judgement belong to
      // CheckLongKeyPressed, and roll notes are left out.
      if (note->notestate == NOTESTATE_UNJUDGED && note->noteNum != kRollNote) LongNotesMissed(note, key);
    };
    // Segments that became current through nextLongNote are checked through this slot, without
    // needing to be in the key's own list.
    if (LongNote* current = m_CurrentLongNotes.at(key).get(); current && isPast(current->startLine))
      settle(current);
    for (auto& note : NotesOfKey(m_AllLongNotes, key)) {
      if (!isPast(note->startLine)) break;
      settle(note.get());
    }
  }
}

void DanceController::CheckLongKeyPressed() {
  SCRIPTED(DanceController, CheckLongKeyPressed);
  for (int key = 0; key < kDanceKeys; ++key) {
    LongNote* note = m_CurrentLongNotes.at(key).get();
    if (!note || note->notestate != NOTESTATE_INJUDGE) continue;
    const float held = m_JudgeLine - static_cast<float>(note->startLine);
    // The end is tested before the ticks, so the frame that reaches endLine closes the segment and
    // gives no tick score.
    if (m_JudgeLine >= static_cast<float>(note->endLine)) {
      EndPressEffect(static_cast<int>(note->keyIndex));
      note->notestate = NOTESTATE_JUDGED;
      // The slot must be emptied before the next segment is set: if that lies on the same key,
      // clearing afterwards would erase it.
      m_CurrentLongNotes.at(key) = nullptr;
      if (note->nextLongNote) SetCurrentLongNote(note->NextNote());
    } else if (const int tick = static_cast<int>(held / kLinesPerTick);
               tick >= 1 && std::exchange(lastNum.at(key), tick) != tick) {
      // Runs when the number of whole ticks changes, not in each frame. With 2 lines a tick, 3.9
      // lines held is tick 1 and 4.1 is tick 2. A frame that jumps from 3 to 7 lines is judged
      // once, as tick 3. Letting go turns the hold into a miss.
      GetKeyPressed(key) ? UpdateScore(DS_Perfect) : LongNotesMissed(note, key);
    }
  }
}

// Serves both a hold that was not pressed in time and one released too early. The key loses its
// current hold, and the miss ends the combo.
void DanceController::LongNotesMissed(LongNote* note, int keyId) {
  SCRIPTED(DanceController, LongNotesMissed, note, keyId);
  m_CurrentLongNotes.at(keyId) = nullptr;
  UpdateScore(DS_Miss);
  note->OnMiss();
}

void DanceController::UpdateScore(DanceScore score) {
  SCRIPTED(DanceController, UpdateScore, score);
  // In a replay the recorded scores arrive through UpdateReplayScores, so counting the judgement
  // here as well would score notes twice.
  if (m_IsReplay) return;
  // The score is stamped with m_MusicTime, the clock that Replay later asks with. Within a
  // TouchTimeScope this is the time of the touch.
  if (auto recorder = Recording()) recorder->AddSelfDanceRate(m_MusicTime, static_cast<int>(score));
  UpdateCombo(score);
  m_Game->OnGetScore(score);
}

void DanceController::UpdateCombo(DanceScore score) {
  SCRIPTED(DanceController, UpdateCombo, score);
  // Only a miss ends the combo, so even Bad extends it. DS_TaiguHit leaves the number as it is.
  // Once allcombo is false, nothing here sets it again.
  if (score == DS_Miss) {
    m_ComboNum = 0;
    allcombo = false;
  } else if (score != DS_TaiguHit) {
    ++m_ComboNum;
  }
  UpdateScoreComboUI(score);
}

bool DanceController::CheckAllCombo() {
  SCRIPTED(DanceController, CheckAllCombo);
  if (allcombo) m_Game->OnAllCombo(-1);
  return allcombo;
}

// Feedback

void DanceController::UpdateScoreComboUI(DanceScore score) {
  SCRIPTED(DanceController, UpdateScoreComboUI, score);
  if (score == DS_Miss) Shake();
  if (m_Combo) {
    // UpdateCombo changes the number before it calls this, so a miss arrives with 0 and hides the
    // counter.
    const bool counts = m_ComboNum != 0 && score != DS_TaiguHit;
    m_Combo->node->SetActive(counts);
    if (counts) {
      m_Combo->SetText(std::to_string(m_ComboNum));
      PlayClip(m_Combo->node, "ScoreBeat");
    }
  }
  constexpr float kSlowClip = 16;  // frames a second; slower clips are not restarted while playing
  for (std::size_t grade = 0; grade < m_Scores.size(); ++grade) {
    Node* word = m_Scores[grade].get();
    if (!word) continue;
    // m_Scores is indexed by the value of DanceScore, so its order must follow the enum. Words for
    // other grades are hidden in the same pass.
    word->SetActive(grade == static_cast<std::size_t>(score));
    if (!word->Active()) continue;
    if (const auto sparks = word->GetInChildren<EffectTarget>()) sparks->ShowEffect(0);
    const auto clips = word->Get<ClipPlayer>();
    if (!clips) continue;
    const std::string name = clips->HasClip("ScoreBeat") ? "ScoreBeat" : "ScoreBeat1";
    if (!clips->IsPlaying(name) || clips->GetClip(name)->frameRate > kSlowClip) clips->Play(name);
  }
}

void DanceController::Shake() {
  constexpr float kRest = 3;  // seconds between two vibrations
  if (SysSetManger::Ins().IsCloseShake() || GameRecordManager::Instance().IsReplay()) return;
  if (ThreeDUI::Instance && ThreeDUI::Instance->Camera3D)
    PlayClip(ThreeDUI::Instance->Camera3D->node, "CameraShake");
  const auto now = static_cast<float>(Time::Real());
  // Only the vibration has to rest; the camera shakes on every miss that gets this far. After a
  // vibration at 10 s, a miss at 12 s does not vibrate, but one at 13.5 s does.
  if (now - m_LastShakeTime <= kRest) return;
  m_LastShakeTime = now;
  Phone::Instance().Vibrate();
}

void DanceController::PlayClip(Node* object, const std::string& clip) {
  if (const auto clips = object->Get<ClipPlayer>()) clips->Play(clip);
}

// Recordings

Held<DanceRecorder> DanceController::Recording() const {
  // Null in tests and replays, so callers must check it before they record anything.
  return m_IsTest || m_IsReplay ? nullptr : GameRecordManager::Instance().Dance();
}

void DanceController::Replay(std::shared_ptr<DanceRecorder> recorder) {
  // Takes records from the recorder until none is due at m_MusicTime, so a long frame can apply
  // several at once.
  SCRIPTED(DanceController, Replay, recorder);
  while (auto due = recorder->GetSelfDanceRate(m_MusicTime)) UpdateReplayScores(due);
}

void DanceController::UpdateReplayScores(std::shared_ptr<Qm::DanceIntRecords> record) {
  SCRIPTED(DanceController, UpdateReplayScores, record);
  for (int value : record->values) {
    const auto score = static_cast<DanceScore>(value);
    if (score < DS_Miss || score > DS_TaiguHit) continue;  // recordings may be invalid
    // Goes past UpdateScore, which returns at once in a replay, and does the same two steps
    // without recording them again.
    UpdateCombo(score);
    m_Game->OnGetScore(score);
  }
}

// Used by the modes

void DanceController::ShowGuide(int index) const {
  if (const auto window = m_IsTest ? nullptr : Qm::UIManager::GetWindow<DanceGuideWindow>())
    window->ShowGuide(index);
}

void DanceController::HideGuide() const {
  if (const auto window = Qm::UIManager::GetWindow<DanceGuideWindow>()) window->HideGuide();
}

void DanceController::ReportCombo() const {
  if (m_IsTest || m_IsReplay) return;
  m_Game->ShowCombo(RoleManager::Instance().UID(), static_cast<int>(m_ComboNum));
  Room::SendGameCombo(static_cast<int>(m_ComboNum));
}

void DanceController::ReportShowTime(int index, bool isok, bool isfinal) {
  if (m_IsReplay) return;
  // A test sends nothing to the room, but its own game is still told below. ReportCombo, in
  // contrast, does nothing at all in a test.
  if (!m_IsTest) Room::SendGameShowTime(index, isok, isfinal);
  m_Game->OnShowTime(RoleManager::Instance().UID(), index, isok, isfinal);
}

// Empty in the base

void DanceController::OnAwake() { SCRIPTED(DanceController, OnAwake); }
void DanceController::OnPrepareDatas() { SCRIPTED(DanceController, OnPrepareDatas); }
void DanceController::CheckInput() { SCRIPTED(DanceController, CheckInput); }
void DanceController::OnLateUpdate() { SCRIPTED(DanceController, OnLateUpdate); }
void DanceController::OnAuto() { SCRIPTED(DanceController, OnAuto); }
void DanceController::AutoKey() { SCRIPTED(DanceController, AutoKey); }
void DanceController::CreateShortNote(ShortNote* note) { SCRIPTED(DanceController, CreateShortNote, note); }
void DanceController::CreateLongNote(LongNote* note) { SCRIPTED(DanceController, CreateLongNote, note); }
void DanceController::UpdateShortNotes(const ShortNotes& notes) {
  SCRIPTED(DanceController, UpdateShortNotes, notes);
}
void DanceController::UpdateLongNotes(const LongNotes& notes, int key) {
  SCRIPTED(DanceController, UpdateLongNotes, notes, key);
}
void DanceController::ShowHitEffect(int key) { SCRIPTED(DanceController, ShowHitEffect, key); }
void DanceController::ShowBoomEffect(int key) { SCRIPTED(DanceController, ShowBoomEffect, key); }
void DanceController::StartPressEffect(int key) { SCRIPTED(DanceController, StartPressEffect, key); }
void DanceController::EndPressEffect(int key) { SCRIPTED(DanceController, EndPressEffect, key); }
// CheckLongKeyPressed asks this at each tick, so a mode with holds must override it; with this
// answer a hold would be missed at its first tick.
bool DanceController::GetKeyPressed(int keyId) {
  SCRIPTED(DanceController, GetKeyPressed, keyId);
  return false;
}
bool DanceController::IsLastRound(int num) {
  SCRIPTED(DanceController, IsLastRound, num);
  return false;
}
int DanceController::getCouplePart(int step) {
  SCRIPTED(DanceController, getCouplePart, step);
  return 0;
}
int DanceController::getCoupleDance(int step) {
  SCRIPTED(DanceController, getCoupleDance, step);
  return 0;
}
