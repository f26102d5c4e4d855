#pragma once
#include "client/model/records/game_recorder.hpp"

// The recorder of a karaoke round: the song, the singer's voice and the mix.
class SingGameRecorder : public GameRecorder {
 public:
  void OnSave(ByteWriter& stream) override;
  void OnLoad(ByteReader& stream) override;

  std::shared_ptr<Qm::KTVGameRecord> ktvGameRecord = std::make_shared<Qm::KTVGameRecord>();
};
