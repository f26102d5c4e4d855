/*
 * Keeps bubble grades and their places under the music time at which they were given, hands them
 * back in due groups, and saves and loads them together with the base recorder's data.
 */
#include "client/game/bubble/bubble_dance_recorder.hpp"

#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/moments.hpp"

CLASS(BubbleDanceRecorder, DanceRecorder);
FIELDS(BubbleDanceRecorder, bubbleDanceRecord);
RECORDER_OF_MODE(4, BubbleDanceRecorder);

void BubbleDanceRecorder::AddBubbleDanceRate(float time, int score, float x, float y, float z) {
  SCRIPTED(BubbleDanceRecorder, AddBubbleDanceRate, time, score, x, y, z);
  auto grade = std::make_shared<Qm::BubbleScoreRecord>();
  grade->score = score;
  grade->x = x;
  grade->y = y;
  grade->z = z;
  // Timed::At picks the group for this time; a group holds a list, so several grades can share it.
  Timed::At(bubbleDanceRecord->selfRate, time).score.push_back(grade);
}

Held<Qm::BubbleScoreRecords> BubbleDanceRecorder::GetBubbleDanceRate(float time) {
  SCRIPTED(BubbleDanceRecorder, GetBubbleDanceRate, time);
  return Timed::TakeDue(bubbleDanceRecord->selfRate, time);
}

void BubbleDanceRecorder::OnSave(ByteWriter& stream) {
  SCRIPTED(BubbleDanceRecorder, OnSave, stream);
  DanceRecorder::OnSave(stream);
  WriteBlock(stream, *bubbleDanceRecord);
}

void BubbleDanceRecorder::OnLoad(ByteReader& stream) {
  SCRIPTED(BubbleDanceRecorder, OnLoad, stream);
  // Reads in the order in which OnSave writes, base part first; otherwise the block would be read
  // from the wrong bytes.
  DanceRecorder::OnLoad(stream);
  bubbleDanceRecord = ReadBlock<Qm::BubbleDanceGameRecord>(stream);
  Moments::RequireFewPerSecond(bubbleDanceRecord->selfRate, &Qm::BubbleScoreRecords::score);
}
