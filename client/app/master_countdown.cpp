// A room whose four places are taken and ready announces the start twice, and then asks its master; silence
// is a yes. All of it, the open question too, lasts only while they are. The routine runs on the pump, which
// outlives scenes and windows.
#include "client/app/game_updater.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/interface.hpp"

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

// Else the question would lie over a list that the master reads, and his silence would start the round.
bool SeesStart() {
  const auto window = Qm::UIManager::GetWindow("DanceWaitingWindow");
  if (!window || !window->IsOpen()) return false;
  const Ref<Node> start = window->GetChild("Container/BottomRight/Begin");
  const Vector3 place = InterfaceCamera::For(&*start)->GetCamera()->WorldToScreen(start->Position());
  return InterfaceCamera::TopMost(Vector2(place)) == start;
}

// Who has touched nothing since the question was last put off, and the time before, has gone away: the others
// wait for nobody.
bool IsAway() {
  constexpr int kPatience = 2;
  static int silent = 0;
  static std::optional<Vector3> touched;
  const Vector3 latest = InterfaceCamera::LastTouch();
  silent = touched == latest ? silent + 1 : 0;
  touched = latest;
  if (silent < kPatience) return false;
  touched.reset();
  return true;
}

void Answered(bool start) {
  auto room = Room::CurrentRoom();
  if (!room || Room::IsGaming()) return;
  if (!start) return Room::NotStartGameReq();
  if (!room->MayStart()) return;
  Room::SetRoomRandomType();
  Room::StartGameReq(0);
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
  else if (SeesStart() || IsAway())
    Box::AskWithin(Helper::GetGlobalConfig("ROOM_START_TIME_4"), kAllAreReady, Answered);
  else
    Answered(false);
}

void Room::StartCountdown(int seconds) {
  SCRIPTED_STATIC(Room, StartCountdown, seconds);
  StopCountdown();
  if (const auto pump = GameUpdater::Instance()) pump->StartRoutine(kRoutine, seconds);
}

void Room::StopCountdown() {
  SCRIPTED_STATIC(Room, StopCountdown);
  const auto pump = GameUpdater::Instance();
  if (!pump) return;
  pump->StopRoutine(kRoutine);
  Qm::UIManager::CloseWindow("MessageBoxCountDownWindow");  // nobody else asks there
}
