/*
 * Fills and drains the time-ordered lists in baseInfo. During a match the Add methods append to
 * them through Timed::At; OnSave writes them as one block and OnLoad brings them back. In playback
 * the Get methods remove what they return, so a recorder that has been played no longer holds its
 * entries and has to be loaded again for another run.
 */
#include "client/model/records/dance_recorder.hpp"

#include "client/model/records/moments.hpp"

CLASS(DanceRecorder, GameRecorder);
FIELDS(DanceRecorder, baseInfo);

void DanceRecorder::AddSelfDanceRate(float time, int rate) {
  SCRIPTED(DanceRecorder, AddSelfDanceRate, time, rate);
  // Joins the last group if its time is exactly equal, else starts a new one: rates at 1.5, 1.5
  // and 2.0 make two groups, the first with two values.
  Timed::At(baseInfo->selfRate, time).values.push_back(rate);
}

void DanceRecorder::AddPlayerScore(float time, std::shared_ptr<Qm::DanceIntIntRecord> score) {
  SCRIPTED(DanceRecorder, AddPlayerScore, time, score);
  // The check comes before At, so a null score leaves neither a null entry nor an empty group.
  if (score) Timed::At(baseInfo->playerScores, time).scores.push_back(score);
}

void DanceRecorder::AddPlayerAction(float time, std::shared_ptr<Qm::DanceIntIntIntRecord> action) {
  SCRIPTED(DanceRecorder, AddPlayerAction, time, action);
  if (action) Timed::At(baseInfo->playerAction, time).actions.push_back(action);
}

void DanceRecorder::AddSelfHitKey(float time, int key) {
  SCRIPTED(DanceRecorder, AddSelfHitKey, time, key);
  Timed::At(baseInfo->selfHitKeys, time).values.push_back(key);
}

void DanceRecorder::AddSelfHitTouch(float time, std::shared_ptr<Qm::DanceTouchRecord> record) {
  SCRIPTED(DanceRecorder, AddSelfHitTouch, time, record);
  if (record) Timed::At(baseInfo->selfHitTouchs, time).touchs.push_back(record);
}

Held<Qm::DanceIntRecords> DanceRecorder::GetSelfDanceRate(float time) {
  SCRIPTED(DanceRecorder, GetSelfDanceRate, time);
  // Due as soon as the music reaches the group's time: a group at 2.0 is returned for time 2.0.
  return Timed::TakeDue(baseInfo->selfRate, time, Timed::kAtItsTime);
}

Held<Qm::DanceIntIntRecords> DanceRecorder::GetPlayerScore(float time) {
  SCRIPTED(DanceRecorder, GetPlayerScore, time);
  // Due strictly later: a group at 2.0 is still held back at time 2.0 and comes with the first
  // call beyond it.
  return Timed::TakeDue(baseInfo->playerScores, time, Timed::kAfterItsTime);
}

Held<Qm::DanceIntIntIntRecords> DanceRecorder::GetPlayerActions(float time) {
  SCRIPTED(DanceRecorder, GetPlayerActions, time);
  return Timed::TakeDue(baseInfo->playerAction, time, Timed::kAfterItsTime);
}

Held<Qm::DanceIntRecords> DanceRecorder::GetSelfHitKeys(float time) {
  SCRIPTED(DanceRecorder, GetSelfHitKeys, time);
  return Timed::TakeDue(baseInfo->selfHitKeys, time, Timed::kAfterItsTime);
}

Held<Qm::DanceTouchRecords> DanceRecorder::GetSelfHitTouch(float time) {
  SCRIPTED(DanceRecorder, GetSelfHitTouch, time);
  return Timed::TakeDue(baseInfo->selfHitTouchs, time, Timed::kAtItsTime);
}

void DanceRecorder::ClearSelfHitTouch() {
  SCRIPTED(DanceRecorder, ClearSelfHitTouch);
  baseInfo->selfHitTouchs.clear();
}

void DanceRecorder::SetDanceSongData(std::shared_ptr<Qm::DanceSongInfo> sounddance) {
  SCRIPTED(DanceRecorder, SetDanceSongData, sounddance);
  baseInfo->danceSongData = sounddance;
}

Held<Qm::DanceSongInfo> DanceRecorder::GetDanceSongData() {
  SCRIPTED(DanceRecorder, GetDanceSongData);
  return baseInfo->danceSongData;
}

void DanceRecorder::OnSave(ByteWriter& stream) {
  SCRIPTED(DanceRecorder, OnSave, stream);
  GameRecorder::OnSave(stream);
  WriteBlock(stream, *baseInfo);
}

void DanceRecorder::OnLoad(ByteReader& stream) {
  SCRIPTED(DanceRecorder, OnLoad, stream);
  // The parent's part precedes this block in the file, so it must be read first to leave the
  // stream at the right place.
  GameRecorder::OnLoad(stream);
  baseInfo = ReadBlock<Qm::DanceGameBaseRecord>(stream);
  // Throws when entries are packed too densely in time; Load turns that into DamagedRecording.
  Moments::RequirePlausibleRates(*baseInfo);
}
