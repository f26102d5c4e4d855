#pragma once
#include "client/ui/widgets/count_down.hpp"

// Countdown of a room's tumblers. At the end all players lose theirs.
class TumblerTimeCount : public CountDownLabel {
 public:
  static inline Ref<TumblerTimeCount> Ins;  // the latest instance
  void Wake() override;
  void RefeshTime(int totalTime);  // restarts the countdown
  void ClearTumblers();

 private:
  void OnCountdownEnd() override;
};
