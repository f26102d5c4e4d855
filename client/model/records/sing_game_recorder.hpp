#pragma once
#include <mutex>

#include "client/model/records/game_recorder.hpp"
#include "engine/base/held.hpp"

// Records a karaoke round: the song, the singer's voice and the mix.
class SingGameRecorder : public GameRecorder {
 public:
  void OnSave(ByteWriter& stream) override;
  void OnLoad(ByteReader& stream) override;

  void AddAudioRecord(float time, std::shared_ptr<Qm::AudioUDPPackage> audio);  // thread-safe
  Held<Qm::AuidoRecord> GetAudioRecord(float time);  // removes and returns the first frame if due

  std::shared_ptr<Qm::KTVGameRecord> ktvGameRecord = std::make_shared<Qm::KTVGameRecord>();

 private:
  std::mutex mutex;  // for the voice frames
};
