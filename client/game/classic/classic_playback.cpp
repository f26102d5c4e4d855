// The classic mode without input: playback of a recording, and automatic play.
#include "client/game/classic/classics_dance_controller.hpp"
#include "engine/widgets/widgets.hpp"

void ClassicsDanceController::Replay(std::shared_ptr<DanceRecorder> recorder) {
  SCRIPTED(ClassicsDanceController, Replay, recorder);
  DanceController::Replay(recorder);
  // Sorted by time: a long frame may hold a row, its keys, and the next row.
  std::multimap<float, std::function<void()>> events;
  while (auto due = recorder->GetSelfHitKeys(m_MusicTime))
    events.emplace(due->time, [this, due] {
      const TouchTimeScope then = When(due->time);
      UpdateHitKeys(due);
    });
  if (auto classic = std::dynamic_pointer_cast<ClassicsDanceRecoder>(recorder)) {
    while (auto due = classic->GetGameKeys(m_MusicTime))
      events.emplace(due->time, [this, due] { UpdateGameKeys(due); });
    while (auto due = classic->GetUICtrls(m_MusicTime))
      events.emplace(due->time, [this, due] { UpdateUICtrls(due); });
  }
  for (auto& [time, happen] : events) happen();
}

// A last-moment tap may find its step already missed, as frame times differ now. It must not hit the next
// one, or the playback would stay a step ahead for the rest of the song.
void ClassicsDanceController::UpdateHitKeys(std::shared_ptr<Qm::DanceIntRecords> record) {
  SCRIPTED(ClassicsDanceController, UpdateHitKeys, record);
  for (int value : record->values) {
    if (value == kRecordedBeat && HasCurrentStep() && IsNoteWithinLines(kRowLead))
      UpdateBeat();
    else if (value >= 0 && value <= static_cast<int>(ClassicDanceKey::CDK_Key3))
      UpdateNoteKey(m_ControlButtons.at(value)->node);
  }
}

void ClassicsDanceController::UpdateGameKeys(std::shared_ptr<Qm::DanceIntRecords> record) {
  SCRIPTED(ClassicsDanceController, UpdateGameKeys, record);
  SetTargetKeys(record->values);
  UpdateKeyRowVisibility();
}

void ClassicsDanceController::UpdateUICtrls(std::shared_ptr<Qm::ClassicsDanceUICtrls> record) {
  SCRIPTED(ClassicsDanceController, UpdateUICtrls, record);
  for (auto& event : record->keys) {
    if (event->tag == ClassicsDanceRecoder::kRow) ShowKeyRow(event->isshow >= 1);
    if (event->tag == ClassicsDanceRecoder::kStepLabel) ShowStepNumber(event->isshow);
  }
}

void ClassicsDanceController::OnAuto() {
  SCRIPTED(ClassicsDanceController, OnAuto);
  StopRoutine("AutoDance");
  if (m_Auto) StartRoutine("AutoDance");
}

Routine ClassicsDanceController::AutoDance() {
  SCRIPTED_ROUTINE(ClassicsDanceController, AutoDance);
  static constexpr int kButtons[] = {0, 1, 2, 2, 0};  // by ClassicDanceKey
  constexpr double kBetweenKeys = 0.06;
  constexpr float kEarly = 0.5f;  // chart lines
  while (!IsNoteWithinLines(kTapLead)) co_await NextFrame();
  const std::vector<int> keys = m_TargetKeys;
  for (int key : keys) {
    if (!IsOwn(key)) continue;
    co_await Seconds(kBetweenKeys);
    if (ButtonOfKey(key) < std::ssize(kButtons))
      OnNoteKey(m_ControlButtons.at(kButtons[ButtonOfKey(key)])->node, true);
  }
  while (!IsNoteWithinLines(kEarly)) co_await NextFrame();
  OnBeat(m_ButtonBeat->node, true);
}
