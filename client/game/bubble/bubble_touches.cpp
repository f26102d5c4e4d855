// Input of the bubble mode: touches, a desktop's keys, a recording, or automatic play.
#include "client/game/bubble/bubble_dance_controller.hpp"
#include "client/game/bubble/bubble_dance_recorder.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "engine/device/device.hpp"
#include "engine/graphics/camera.hpp"

MAY_BE_NONE(BubbleDanceController, UpdateReplayScores, record);
MAY_BE_NONE(BubbleDanceController, UpdateReplayKeys, record);

using enum NOTESTATE;

namespace {

constexpr int kKeys[] = {'Z', 'Y', 'X', 'C'};  // Z and Y are swapped on many keyboards
// Key codes become negative to stay apart from finger numbers of zero and above: 'Z' is 90 and
// becomes -90.
int TouchIdOfKey(int key) { return -key; }

}  // namespace

// Live input

// Reads events, not just current positions: in a long frame a finger may have passed a point of its slide.
void BubbleDanceController::CheckInput() {
  SCRIPTED(BubbleDanceController, CheckInput);
  if (m_IsReplay) return;
  for (auto& event : Input::Events()) {
    if (event.kind == InputEvent::Kind::Touch) HandleTouch(event);
    if (event.kind == InputEvent::Kind::Key) HandleKey(event);
    if (event.kind == InputEvent::Kind::Mouse) HandlePointer(event);
  }
  // Key events carry no position of their own here, so HandleKey uses this one until the mouse
  // moves again.
  pointer = Input::MousePosition();
}

void BubbleDanceController::HandleTouch(const InputEvent& event) {
  const auto touch = std::ranges::find(Input::Touches(), event.code, &Touch::finger);
  if (touch == Input::Touches().end()) return;
  // Moves are handled before the phase check, so the path of a finger counts even if its current
  // phase is already another one.
  if (event.phase == TouchPhase::Moved) return Move(event.code, event, event.position == touch->position);
  if (event.phase != touch->phase) return;
  // A named object lives until the end of the function, so OnTouch runs inside the scope. An
  // unnamed one would be gone before the call.
  const TouchTimeScope then(*this, event.time);
  OnTouch(event.code, static_cast<int>(event.phase), event.position.x, event.position.y);
}

// Maps keys to touches at the mouse: one hand aims, the other keeps the beat.
void BubbleDanceController::HandleKey(const InputEvent& event) {
  if (std::ranges::count(kKeys, event.code) == 0 || event.repeats) return;
  const int finger = TouchIdOfKey(event.code);
  // Lets through a press of a key that is up and a release of a key that is down. A release
  // without a known press finds nothing to erase and is ignored.
  if (event.down ? !keysDown.insert(finger).second : keysDown.erase(finger) == 0) return;
  const TouchTimeScope then(*this, event.time);
  OnTouch(finger, static_cast<int>(event.down ? TouchPhase::Began : TouchPhase::Ended), pointer.x, pointer.y);
}

void BubbleDanceController::HandlePointer(const InputEvent& event) {
  // Stores the new position while the events are read in order, so a key pressed between two mouse
  // moves acts where the mouse was at that moment.
  if (std::exchange(pointer, event.position) == event.position) return;
  for (int finger : keysDown) Move(finger, event, event.position == Input::MousePosition());
}

void BubbleDanceController::Move(int finger, const InputEvent& event, bool isLast) {
  constexpr double kOften = 1.0 / 60;  // a mouse may report a thousand times a second
  // Thins out the moves of a finger to about 60 a second. The last position passes regardless, so
  // the finger does not stop short of its true place.
  if (!isLast && event.time - moves[finger] < kOften) return;
  // A mouse may reach the next bubble before its button is up. It must not grab a slide there, only to drop
  // it.
  const bool isMouse = keysDown.contains(finger) || !Device::IsPhone();
  // A recorded touch without a long note has already had its effect, so its further moves are
  // dropped.
  if (isMouse && m_TouchIdRecorded[finger] && !m_LongNote[finger]) return;
  // Set just for moves that are passed on; if dropped moves counted too, a fast mouse would keep
  // pushing the limit ahead of itself.
  moves[finger] = event.time;
  const TouchTimeScope then(*this, event.time);
  OnTouch(finger, static_cast<int>(TouchPhase::Moved), event.position.x, event.position.y);
}

// Touches from any source

void BubbleDanceController::OnTouch(int touchid, int phase, float x, float y) {
  // Live input and playback both enter here. Automatic play calls the three handlers below
  // directly.
  SCRIPTED(BubbleDanceController, OnTouch, touchid, phase, x, y);
  if (!m_Start) return;
  switch (static_cast<TouchPhase>(phase)) {
    case TouchPhase::Began:
      OnTouchBegin(touchid, x, y);
      break;
    case TouchPhase::Moved:
    case TouchPhase::Cancelled:  // not caused by the player: drops no note
      OnTouchMove(touchid, x, y);
      break;
    case TouchPhase::Ended:
      OnTouchEnd(touchid, x, y);
      break;
    default:
      break;
  }
}

bool BubbleDanceController::OnTouchBegin(int touchid, float x, float y) {
  SCRIPTED(BubbleDanceController, OnTouchBegin, touchid, x, y);
  // Also advanced by the presses of automatic play, so its next press gets another number.
  ++autotouchid;
  ShowPressEffect(touchid, x, y);
  // A press that CheckKeyRate rejects shows its effect but is neither recorded nor able to resume
  // a lesson.
  if (!CheckKeyRate(touchid, x, y)) return false;
  RecordTouch(touchid, TouchPhase::Began, x, y);
  return true;
}

bool BubbleDanceController::OnTouchMove(int touchid, float x, float y) {
  SCRIPTED(BubbleDanceController, OnTouchMove, touchid, x, y);
  ShowPressEffect(touchid, x, y);
  // CheckKeyMove stands first because it must run for recorded touches too. Once a touch is
  // recorded, its later moves are kept even if they hit nothing, so playback can show its whole
  // path.
  if (!CheckKeyMove(touchid, x, y) && !m_TouchIdRecorded[touchid]) return false;
  RecordTouch(touchid, TouchPhase::Moved, x, y);
  return true;
}

// The mark set here lets later moves and the release of this touch into the recording.
void BubbleDanceController::RecordTouch(int touchid, TouchPhase phase, float x, float y) {
  RecordKey(touchid, static_cast<int>(phase), x, y);
  m_TouchIdRecorded[touchid] = true;
  if (IsLesson()) ResumeLesson();
}

bool BubbleDanceController::OnTouchEnd(int touchid, float x, float y) {
  SCRIPTED(BubbleDanceController, OnTouchEnd, touchid, x, y);
  HidePressEffect(touchid);
  // Clears the mark while reading it, so a later touch with the same number starts fresh. An end
  // is recorded just for a touch that has an earlier entry.
  if (std::exchange(m_TouchIdRecorded[touchid], false))
    RecordKey(touchid, static_cast<int>(TouchPhase::Ended), x, y);
  // The release is checked even for an unrecorded touch.
  return CheckKeyRelease(touchid, x, y);
}

// Recording and playback. Positions are in the controller's space, to fit any screen.

void BubbleDanceController::RecordKey(int touchId, int state, float x, float y) {
  SCRIPTED(BubbleDanceController, RecordKey, touchId, state, x, y);
  auto recorder = Recording();
  if (!recorder || !m_Start) return;
  // Sets a world position and reads back the local one, so the node does the conversion.
  // UpdateReplayKeys goes the opposite way with the same node.
  m_RecordPosObj->SetPosition(m_EffectCamera->ScreenToWorld({x, y, 1}));
  const Vector3 place = m_RecordPosObj->LocalPosition();
  auto touch = std::make_shared<Qm::DanceTouchRecord>();
  touch->touchId = touchId;
  touch->touchState = state;
  touch->touchPosX = place.x;
  touch->touchPosY = place.y;
  touch->touchPosZ = place.z;
  recorder->AddSelfHitTouch(m_MusicTime, touch);
}

// Touches only drive the display; scores come from the recorded grades.
void BubbleDanceController::Replay(std::shared_ptr<DanceRecorder> recorder) {
  SCRIPTED(BubbleDanceController, Replay, recorder);
  // A recorder of another type gives null here; its touches are still played, without grades.
  if (auto* bubbles = dynamic_cast<BubbleDanceRecorder*>(recorder.get()))
    while (auto due = bubbles->GetBubbleDanceRate(m_MusicTime)) UpdateReplayScores(due);
  // A long frame may have several records due, so this loops until the recorder has none left.
  // Each record is played under its own time and not that of the frame.
  while (auto due = recorder->GetSelfHitTouch(m_MusicTime)) {
    const TouchTimeScope then = When(due->time);
    UpdateReplayKeys(due);
  }
}

void BubbleDanceController::UpdateReplayScores(std::shared_ptr<Qm::BubbleScoreRecords> record) {
  SCRIPTED(BubbleDanceController, UpdateReplayScores, record);
  if (!record) return;
  for (auto& grade : record->score) {
    const auto score = static_cast<DanceScore>(grade->score);
    if (score < DanceScore::DS_Miss || score > DanceScore::DS_Perfect) continue;  // do not trust the file
    UpdateScoreUI(score, grade->x, grade->y, grade->z);
    UpdateCombo(score);
    m_Game->OnGetScore(score);
  }
}

void BubbleDanceController::UpdateReplayKeys(std::shared_ptr<Qm::DanceTouchRecords> record) {
  SCRIPTED(BubbleDanceController, UpdateReplayKeys, record);
  if (!record) return;
  for (auto& touch : record->touchs) {
    m_RecordPosObj->SetLocalPosition({touch->touchPosX, touch->touchPosY, touch->touchPosZ});
    const Vector2 point = ScreenPointOf(m_RecordPosObj);
    OnTouch(touch->touchId, touch->touchState, point.x, point.y);
  }
}

// Automatic play

void BubbleDanceController::AutoPlay(ShortNote& note) {
  if (note.notestate != NOTESTATE_UNJUDGED || LinesUntilDue(note.noteLine) > 0) return;
  // Copied first, because OnTouchBegin advances autotouchid and the release must carry the number
  // of the press.
  const int finger = autotouchid;
  const Vector2 point = ScreenPointOf(note.noteObj);
  OnTouchBegin(finger, point.x, point.y);
  Run(AutoTouchEnd(finger), "AutoTouchEnd");
}

Routine BubbleDanceController::AutoTouchEnd(int id) {
  SCRIPTED_ROUTINE(BubbleDanceController, AutoTouchEnd, id);
  co_await Seconds(0.2);
  OnTouchEnd(id, 0, 0);
}

// Called repeatedly, it takes one step of the note's life at a time: press the head when due,
// follow a slide, let go at the end. The end is tested before the move, so a finished slide is
// released and not moved again.
void BubbleDanceController::AutoPlay(LongNote& note) {
  const Vector2 head = ScreenPointOf(note.noteObj);
  if (note.notestate == NOTESTATE_UNJUDGED && LinesUntilDue(note.startLine) <= 0) {
    OnTouchBegin(autotouchid, head.x, head.y);
  } else if (IsSlide(note) ? LinesUntilDue(note.endLine) <= 0 : LinesUntilDue(note.endLine) < 0) {
    const Vector2 end = IsSlide(note) ? ScreenPointOf(note.endObj) : head;
    OnTouchEnd(note.touchID, end.x, end.y);
  } else if (IsSlide(note) && note.notestate == NOTESTATE_INJUDGE) {
    OnTouchMove(note.touchID, head.x, head.y);
  }
}
