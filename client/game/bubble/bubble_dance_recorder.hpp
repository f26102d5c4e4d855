#pragma once
#include "client/model/records/dance_recorder.hpp"
#include "engine/base/held.hpp"

// Records grades with positions. The player's own grades are saved in a block after DanceRecorder's.
class BubbleDanceRecorder : public DanceRecorder {
 public:
  void AddBubbleDanceRate(float time, int score, float x, float y, float z);
  Held<Qm::BubbleScoreRecords> GetBubbleDanceRate(float time);  // returns and removes one due group, if any

  void OnSave(ByteWriter& stream) override;
  void OnLoad(ByteReader& stream) override;

  std::shared_ptr<Qm::BubbleDanceGameRecord> bubbleDanceRecord =
      std::make_shared<Qm::BubbleDanceGameRecord>();
};
