#pragma once
#include "client/model/records/dance_recorder.hpp"
#include "engine/base/held.hpp"

// The recorder of a classic match. Its block holds the steps, the keys of each, and when the row was shown.
class ClassicsDanceRecoder : public DanceRecorder {
 public:
  using Steps = std::vector<std::shared_ptr<Qm::DanceStep>>;
  enum Tag { kRow = 1, kStepLabel = 5 };  // kinds of display events
  static constexpr int kRowHidden = 0, kRowShown = 100;
  static constexpr int kLastStep = 100;  // instead of a step's number

  void AddDanceStep(std::shared_ptr<Qm::DanceStep> step);
  void AddGameKeys(float time, int key);
  void AddUICtrl(float time, int tag, int show);

  Steps GetDanceSteps();
  Held<Qm::DanceIntRecords> GetGameKeys(float time);
  Held<Qm::ClassicsDanceUICtrls> GetUICtrls(float time);

  void OnSave(ByteWriter& stream) override;
  void OnLoad(ByteReader& stream) override;

  std::shared_ptr<Qm::ClassicsDanceGameRecord> classicDanceRecord =
      std::make_shared<Qm::ClassicsDanceGameRecord>();
};
