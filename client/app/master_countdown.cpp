// A room whose four places are taken and ready announces the start twice, and then asks its master, over
// whatever he reads; silence is a yes, and only his tap a no. Who has been doing something meanwhile is given
// that time once more. All of it, the open question too, lasts only while they are ready. The routine runs on
// the pump, which outlives scenes and windows.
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

void Announce(MsgAction what, Args pars = {}) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, what, pars);
}

// Teams that allow no start begin the count anew.
bool GoesOn() {
  auto room = Room::CurrentRoom();
  if (!room) return false;
  if (room->PlayerTeamOk()) return true;
  Announce(MA_TeamNotOk);
  Room::StartCountdown(Helper::GetGlobalConfig("ROOM_START_TIME_5"));
  return false;
}

struct Readiness {  // of the four; none while somebody is not
  double since = 0;
  bool hasBegunAnew = false;  // the count, which then gives no more time unasked
};
std::optional<Readiness> readiness;

bool NeedsTime() {
  return readiness && !readiness->hasBegunAnew && GameUpdater::Instance()->latestDeed > readiness->since;
}

// The answer may go down with the line, and a round that starts ends the count: so it begins anew at once.
void Answered(bool start) {
  if (!Room::CurrentRoom() || Room::IsGaming()) return;
  if (readiness) readiness->hasBegunAnew = true;
  if (!start) {
    Room::NotStartGameReq();
    return Room::StartCountdown(Helper::GetGlobalConfig("ROOM_START_TIME_5"));
  }
  if (!GoesOn()) return;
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
  if (!GoesOn()) co_return;
  Announce(MA_WaitRoomMasterStart20s, {first + second});
  co_await Seconds(first);
  if (!GoesOn()) co_return;
  Announce(MA_WaitRoomMasterStart10s, {second});
  co_await Seconds(second);
  if (!GoesOn()) co_return;
  if (Room::CurrentRoom()->RoomInfo->mastersn != RoleManager::Instance().UID())
    Announce(MA_WaitRoomMasterStart);
  else if (NeedsTime())
    Answered(false);
  else
    Box::AskWithin(Helper::GetGlobalConfig("ROOM_START_TIME_4"), kAllAreReady, Answered);
}

void Room::StartCountdown(int seconds) {
  SCRIPTED_STATIC(Room, StartCountdown, seconds);
  const auto sameOnes = readiness;
  StopCountdown();
  readiness = sameOnes.value_or(Readiness{Time::Real()});
  if (const auto pump = GameUpdater::Instance()) pump->StartRoutine(kRoutine, seconds);
}

void Room::StopCountdown() {
  SCRIPTED_STATIC(Room, StopCountdown);
  readiness.reset();
  const auto pump = GameUpdater::Instance();
  if (!pump) return;
  pump->StopRoutine(kRoutine);
  Qm::UIManager::CloseWindow("MessageBoxCountDownWindow");  // nobody else asks there
}
