/*
 * Keeps what a replay of a classic match needs beyond the base recording: the steps, the target
 * keys and the display events. During play the Add methods fill classicDanceRecord, and in a
 * replay the Get methods hand its contents back by music time. OnSave and OnLoad store it as one
 * block after the base's data.
 */
#include "client/game/classic/classics_dance_recoder.hpp"

#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/moments.hpp"
#include "client/model/songs/chart_text.hpp"

CLASS(ClassicsDanceRecoder, DanceRecorder);
FIELDS(ClassicsDanceRecoder, classicDanceRecord);
RECORDER_OF_MODE(1, ClassicsDanceRecoder);

void ClassicsDanceRecoder::AddDanceStep(std::shared_ptr<Qm::DanceStep> step) {
  SCRIPTED(ClassicsDanceRecoder, AddDanceStep, step);
  if (step) classicDanceRecord->dancesteps.push_back(step);
}

void ClassicsDanceRecoder::AddGameKeys(float time, int key) {
  SCRIPTED(ClassicsDanceRecoder, AddGameKeys, time, key);
  // SetTargetNotes calls this once per key with the same time, so the keys of a row belong to one
  // moment.
  Timed::At(classicDanceRecord->gameKeys, time).values.push_back(key);
}

void ClassicsDanceRecoder::AddUICtrl(float time, int tag, int show) {
  SCRIPTED(ClassicsDanceRecoder, AddUICtrl, time, tag, show);
  auto event = std::make_shared<Qm::ClassicsDanceUICtrl>();
  event->time = time;
  event->tag = tag;
  event->isshow = show;
  Timed::At(classicDanceRecord->uiop, time).keys.push_back(event);
}

ClassicsDanceRecoder::Steps ClassicsDanceRecoder::GetDanceSteps() {
  SCRIPTED(ClassicsDanceRecoder, GetDanceSteps);
  // Copies the list but shares the steps: a change to a step would also change the recording.
  return classicDanceRecord->dancesteps;
}

Held<Qm::DanceIntRecords> ClassicsDanceRecoder::GetGameKeys(float time) {
  SCRIPTED(ClassicsDanceRecoder, GetGameKeys, time);
  return Timed::TakeDue(classicDanceRecord->gameKeys, time);
}

Held<Qm::ClassicsDanceUICtrls> ClassicsDanceRecoder::GetUICtrls(float time) {
  SCRIPTED(ClassicsDanceRecoder, GetUICtrls, time);
  return Timed::TakeDue(classicDanceRecord->uiop, time);
}

void ClassicsDanceRecoder::OnSave(ByteWriter& stream) {
  SCRIPTED(ClassicsDanceRecoder, OnSave, stream);
  // The base's data comes first, here and in OnLoad; the two orders must agree.
  DanceRecorder::OnSave(stream);
  WriteBlock(stream, *classicDanceRecord);
}

void ClassicsDanceRecoder::OnLoad(ByteReader& stream) {
  SCRIPTED(ClassicsDanceRecoder, OnLoad, stream);
  DanceRecorder::OnLoad(stream);
  classicDanceRecord = ReadBlock<Qm::ClassicsDanceGameRecord>(stream);
  // One total covers both key columns of the steps and the recorded rows. A column is measured by
  // its separators, so "1|3|2" adds 2.
  ChartText::NoteLimit keys;
  for (auto& step : classicDanceRecord->dancesteps)
    for (auto* row : {&step->StepDirection, &step->CoupleStepDirection})
      keys.Add(static_cast<std::size_t>(std::ranges::count(*row, '|')));
  for (auto& group : classicDanceRecord->gameKeys) keys.Add(group->values.size());
  // Display events are limited by how densely they follow each other.
  Moments::RequireFewPerSecond(classicDanceRecord->uiop, &Qm::ClassicsDanceUICtrls::keys);
}
