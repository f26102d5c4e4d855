#pragma once
#include "client/ui/widgets/count_down.hpp"

// The time for which a room's tumblers last. When it is over, nobody holds one any more.
class TumblerTimeCount : public CountDownLabel {
 public:
  static inline Ref<TumblerTimeCount> Ins;  // the one that woke last
  void Wake() override;
  void RefeshTime(int totalTime);  // counts from the start
  void ClearTumblers();

 private:
  void TimeIsUp() override;
};
