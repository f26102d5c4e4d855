/*
 * Stores voice frames with their music time and hands them out again in playback. Frames may
 * arrive on another thread, so adding, taking and saving them share one mutex.
 */
#include "client/model/records/sing_game_recorder.hpp"

#include "client/model/records/game_record_manager.hpp"

CLASS(SingGameRecorder, GameRecorder);
FIELDS(SingGameRecorder, ktvGameRecord);
METHODS(SingGameRecorder, AddAudioRecord);
// Registers the factory at program start, so playback can create this recorder from the mode
// number alone.
RECORDER_OF_MODE(Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG, SingGameRecorder);

void SingGameRecorder::OnSave(ByteWriter& stream) {
  SCRIPTED(SingGameRecorder, OnSave, stream);
  GameRecorder::OnSave(stream);
  // Held during encoding, since a frame added meanwhile could reallocate the list.
  std::scoped_lock lock(mutex);
  WriteBlock(stream, *ktvGameRecord);
}

void SingGameRecorder::OnLoad(ByteReader& stream) {
  SCRIPTED(SingGameRecorder, OnLoad, stream);
  GameRecorder::OnLoad(stream);
  ktvGameRecord = ReadBlock<Qm::KTVGameRecord>(stream);
}

void SingGameRecorder::AddAudioRecord(float time, std::shared_ptr<Qm::AudioUDPPackage> audio) {
  auto chunk = std::make_shared<Qm::AuidoRecord>();
  chunk->time = time;
  chunk->audio = std::move(audio);
  std::scoped_lock lock(mutex);
  ktvGameRecord->audioRecords.push_back(std::move(chunk));
}

Held<Qm::AuidoRecord> SingGameRecorder::GetAudioRecord(float time) {
  SCRIPTED(SingGameRecorder, GetAudioRecord, time);
  std::scoped_lock lock(mutex);
  auto& chunks = ktvGameRecord->audioRecords;
  // Looks at the front frame alone, so frames leave in the order they were added, one per call.
  if (chunks.empty() || time < chunks.front()->time) return nullptr;
  auto first = chunks.front();
  chunks.erase(chunks.begin());
  return first;
}
