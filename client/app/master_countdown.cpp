// Starts the round of a room whose four dancers are ready: announces it twice, then asks the master above all
// windows; no answer means yes. An active master gets the countdown once more. It ends, and the question
// closes, if someone is no longer ready. Runs on GameUpdater, which outlives scenes and windows.
#include "client/app/game_updater.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"

namespace {

constexpr int kAllAreReady = 8036;
constexpr const char* kRoutine = "WaitRoomMasterStart";

void RaiseChatEvent(MsgAction what, Args pars = {}) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, what, pars);
}

// False ends the countdown; with invalid teams, a new one starts.
bool MayCountdownContinue() {
  auto room = Room::CurrentRoom();
  if (!room) return false;
  if (room->PlayerTeamOk()) return true;
  RaiseChatEvent(MA_TeamNotOk);
  Room::StartCountdown(Helper::GetGlobalConfig("ROOM_START_TIME_5"));
  return false;
}

struct ReadyPeriod {  // exists only while all four are ready
  double since = 0;
  bool hasRestarted = false;  // restarted once already: no more extra time
};
std::optional<ReadyPeriod> readiness;

bool ShouldRestartCountdown() {
  return readiness && !readiness->hasRestarted && GameUpdater::Instance()->latestDeed > readiness->since;
}

// Restarts the countdown at once, in case the request is lost; a starting round ends it.
void OnAnswer(bool start) {
  if (!Room::CurrentRoom() || Room::IsGaming()) return;
  if (readiness) readiness->hasRestarted = true;
  if (!start) {
    Room::NotStartGameReq();
    return Room::StartCountdown(Helper::GetGlobalConfig("ROOM_START_TIME_5"));
  }
  if (!MayCountdownContinue()) return;
  Room::SetRoomRandomType();
  Room::StartGameReq(0);
  Room::StartCountdown(Helper::GetGlobalConfig("ROOM_START_TIME_1"));
}

}  // namespace

Routine GameUpdater::WaitRoomMasterStart(int cd) {
  SCRIPTED_ROUTINE(GameUpdater, WaitRoomMasterStart, cd);
  const int first = Helper::GetGlobalConfig("ROOM_START_TIME_2"),
            second = Helper::GetGlobalConfig("ROOM_START_TIME_3");
  co_await Seconds(cd);
  if (!MayCountdownContinue()) co_return;
  RaiseChatEvent(MA_WaitRoomMasterStart20s, {first + second});
  co_await Seconds(first);
  if (!MayCountdownContinue()) co_return;
  RaiseChatEvent(MA_WaitRoomMasterStart10s, {second});
  co_await Seconds(second);
  if (!MayCountdownContinue()) co_return;
  if (Room::CurrentRoom()->RoomInfo->mastersn != RoleManager::Instance().UID())
    RaiseChatEvent(MA_WaitRoomMasterStart);
  else if (ShouldRestartCountdown())
    OnAnswer(false);
  else
    Box::AskWithCountdown(Helper::GetGlobalConfig("ROOM_START_TIME_4"), kAllAreReady, OnAnswer);
}

void Room::StartCountdown(int seconds) {
  SCRIPTED_STATIC(Room, StartCountdown, seconds);
  const auto sameOnes = readiness;
  StopCountdown();
  readiness = sameOnes.value_or(ReadyPeriod{Time::Real()});
  if (const auto pump = GameUpdater::Instance()) pump->StartRoutine(kRoutine, seconds);
}

void Room::StopCountdown() {
  SCRIPTED_STATIC(Room, StopCountdown);
  readiness.reset();
  const auto pump = GameUpdater::Instance();
  if (!pump) return;
  pump->StopRoutine(kRoutine);
  Qm::UIManager::CloseWindow("MessageBoxCountDownWindow");  // no other code opens it
}
