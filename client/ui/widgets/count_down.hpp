#pragma once
#include "client/core/lua_behaviour.hpp"

class Label;

// On a label: counts down the remaining time in seconds, also across a sleep. Subclasses handle its end.
class CountDownLabel : public LuaBehaviour {
 public:
  void Wake() override;
  void CountDown();  // called each second

  Ref<Label> labLeftTime;
  float TotalTime = 0, CurrentTime = 0;  // in seconds: whole, and elapsed
  bool isGraping = false;                // the player uses the claw machine: its refresh waits

 protected:
  void Begin(float seconds);
  virtual void OnCountdownEnd() = 0;

 private:
  double startedAt = 0;  // by Time::Real, which goes on through a sleep
};
