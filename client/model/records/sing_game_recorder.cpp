#include "client/model/records/sing_game_recorder.hpp"

#include "client/model/records/game_record_manager.hpp"

CLASS(SingGameRecorder, GameRecorder);
FIELDS(SingGameRecorder, ktvGameRecord);
RECORDER_OF_MODE(Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG, SingGameRecorder);

void SingGameRecorder::OnSave(ByteWriter& stream) {
  SCRIPTED(SingGameRecorder, OnSave, stream);
  GameRecorder::OnSave(stream);
  WriteBlock(stream, *ktvGameRecord);
}

void SingGameRecorder::OnLoad(ByteReader& stream) {
  SCRIPTED(SingGameRecorder, OnLoad, stream);
  GameRecorder::OnLoad(stream);
  ktvGameRecord = ReadBlock<Qm::KTVGameRecord>(stream);
}
