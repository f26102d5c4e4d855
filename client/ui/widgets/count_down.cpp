/*
 * Counts down by the clock instead of adding up ticks, so late or missed ticks cause no drift.
 */
#include "client/ui/widgets/count_down.hpp"

#include "client/core/helper.hpp"
#include "engine/widgets/label.hpp"

CLASS(CountDownLabel, LuaBehaviour);
FIELDS(CountDownLabel, labLeftTime, TotalTime, CurrentTime, isGraping);

void CountDownLabel::Wake() {
  LuaBehaviour::Wake();
  labLeftTime = node->Get<Label>();
}

void CountDownLabel::Begin(float seconds) {
  // Ticks aim at 0.3 s past a full second, so slightly early or late ones round up alike: 1.2 and
  // 1.4 both give 2.
  constexpr double kFirstTick = 0.3;
  TotalTime = seconds;
  CurrentTime = 0;
  startedAt = Time::Real();
  CancelCalls("CountDown");
  CallLater("CountDown", kFirstTick, 1);
}

void CountDownLabel::CountDown() {
  SCRIPTED(CountDownLabel, CountDown);
  CurrentTime = static_cast<float>(std::ceil(Time::Real() - startedAt));
  labLeftTime->SetText(Helper::CovertNumberToHHMMSS(std::max(0.0f, TotalTime - CurrentTime), true));
  if (CurrentTime < TotalTime) return;
  // Cancelled first, so that OnCountdownEnd may call Begin again.
  CancelCalls("CountDown");
  OnCountdownEnd();
}
