/*
 * Counts down the tumblers' time and then clears the room's list of holders, with a message for
 * each entry so that listeners can follow.
 */
#include "client/rooms/waiting/tumbler_time_count.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/rooms/room.hpp"
#include "engine/widgets/label.hpp"

CLASS(TumblerTimeCount, CountDownLabel);
FIELDS(TumblerTimeCount, Ins);

void TumblerTimeCount::Wake() {
  CountDownLabel::Wake();
  Ins = this;
}

void TumblerTimeCount::RefeshTime(int totalTime) {
  SCRIPTED(TumblerTimeCount, RefeshTime, totalTime);
  Begin(static_cast<float>(totalTime));
}

void TumblerTimeCount::OnCountdownEnd() {
  labLeftTime->SetText("");
  ClearTumblers();
}

void TumblerTimeCount::ClearTumblers() {
  SCRIPTED(TumblerTimeCount, ClearTumblers);
  auto room = Room::CurrentRoom();
  for (std::size_t i = 0; room && i < room->TumblersUsnLst.size(); ++i) {
    // Zeroing instead of erasing keeps the size and the loop's index valid, and it comes before
    // the message so that handlers find the entry cleared.
    room->TumblersUsnLst[i] = 0;
    ClientMsgDispatcher::Instance().Dispatch(MH_Tumblers, MA_Tumblers, {});
  }
}
