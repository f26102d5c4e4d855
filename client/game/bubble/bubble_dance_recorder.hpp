#pragma once
#include "client/model/records/dance_recorder.hpp"
#include "engine/base/held.hpp"

// Records grades with positions. The player's own are in a block after the dance's.
class BubbleDanceRecorder : public DanceRecorder {
 public:
  void AddBubbleDanceRate(float time, int score, float x, float y, float z);
  Held<Qm::BubbleScoreRecords> GetBubbleDanceRate(float time);  // at most one group, removed

  void OnSave(ByteWriter& stream) override;
  void OnLoad(ByteReader& stream) override;

  std::shared_ptr<Qm::BubbleDanceGameRecord> bubbleDanceRecord =
      std::make_shared<Qm::BubbleDanceGameRecord>();
};
