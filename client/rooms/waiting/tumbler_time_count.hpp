#pragma once
#include "client/core/lua_behaviour.hpp"

class Label;

// On a label: the time for which a room's tumblers last. When it is over, nobody holds one any more.
class TumblerTimeCount : public LuaBehaviour {
 public:
  static inline Ref<TumblerTimeCount> Ins;  // the one that woke last
  Ref<Label> labLeftTime;
  float TotalTime = 0, CurrentTime = 0;  // seconds
  bool isGraping = false;                // the scripts' own

  void RefeshTime(int totalTime);  // counts from the start
  void CountDown();
  void ClearTumblers();

  void Wake() override;
  void Start() override;

 private:
  double startedAt = 0;  // by Time::Real, which goes on through a sleep
};
