#include "client/rooms/waiting/tumbler_time_count.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/rooms/room.hpp"
#include "engine/widgets/label.hpp"

CLASS(TumblerTimeCount, LuaBehaviour);
FIELDS(TumblerTimeCount, Ins, labLeftTime, TotalTime, CurrentTime, isGraping);

void TumblerTimeCount::Wake() {
  LuaBehaviour::Wake();
  Ins = this;
}

void TumblerTimeCount::Start() { labLeftTime = node->Get<Label>(); }

void TumblerTimeCount::RefeshTime(int totalTime) {
  SCRIPTED(TumblerTimeCount, RefeshTime, totalTime);
  constexpr double kFirstTick = 0.3;
  CurrentTime = 0;
  startedAt = Time::Real();
  TotalTime = static_cast<float>(totalTime);
  CancelCalls("CountDown");
  CallLater("CountDown", kFirstTick, 1);
}

void TumblerTimeCount::CountDown() {
  SCRIPTED(TumblerTimeCount, CountDown);
  CurrentTime = static_cast<float>(std::ceil(Time::Real() - startedAt));
  const bool isOver = TotalTime <= CurrentTime;
  if (labLeftTime)
    labLeftTime->SetText(isOver ? "" : Helper::CovertNumberToHHMMSS(TotalTime - CurrentTime, true));
  if (!isOver) return;
  CancelCalls("CountDown");
  ClearTumblers();
}

void TumblerTimeCount::ClearTumblers() {
  SCRIPTED(TumblerTimeCount, ClearTumblers);
  auto room = Room::CurrentRoom();
  for (std::size_t i = 0; room && i < room->TumblersUsnLst.size(); ++i) {
    room->TumblersUsnLst[i] = 0;
    ClientMsgDispatcher::Instance().Dispatch(MH_Tumblers, MA_Tumblers, {});
  }
}
