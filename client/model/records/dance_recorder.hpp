#pragma once
#include "client/model/records/game_recorder.hpp"
#include "client/model/records/timed.hpp"
#include "engine/base/held.hpp"

// Records a dance match: judgements, scores, actions, keys and touches, by music time. The match adds
// entries; the playback takes one due group per call.
class DanceRecorder : public GameRecorder {
 public:
  void AddSelfDanceRate(float time, int rate);
  void AddPlayerScore(float time, std::shared_ptr<Qm::DanceIntIntRecord> score);
  void AddPlayerAction(float time, std::shared_ptr<Qm::DanceIntIntIntRecord> action);
  void AddSelfHitKey(float time, int key);
  void AddSelfHitTouch(float time, std::shared_ptr<Qm::DanceTouchRecord> record);

  Held<Qm::DanceIntRecords> GetSelfDanceRate(float time);
  Held<Qm::DanceIntIntRecords> GetPlayerScore(float time);
  Held<Qm::DanceIntIntIntRecords> GetPlayerActions(float time);
  Held<Qm::DanceIntRecords> GetSelfHitKeys(float time);
  Held<Qm::DanceTouchRecords> GetSelfHitTouch(float time);

  void ClearSelfHitTouch();
  void SetDanceSongData(std::shared_ptr<Qm::DanceSongInfo> sounddance);
  Held<Qm::DanceSongInfo> GetDanceSongData();

  void OnSave(ByteWriter& stream) override;
  void OnLoad(ByteReader& stream) override;

  std::shared_ptr<Qm::DanceGameBaseRecord> baseInfo = std::make_shared<Qm::DanceGameBaseRecord>();
};
