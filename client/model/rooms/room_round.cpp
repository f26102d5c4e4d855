// Settings of the next round, the ready state, and a dancer's reports during the round.
#include "client/config/data_manager.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/held.hpp"
#include "engine/base/random.hpp"
#include "engine/base/time.hpp"

using namespace Qm;

namespace {

constexpr int kNotAllReady = 260, kNeedsTwoCouples = 8062, kNeedsEvenTeams = 8098;

// Drops the hundreds of the mode and keeps what is below: 203 gives 3.
int BaseMode(const PacketRoomInfo& room) { return static_cast<int>(room.gamemode) % 100; }

// Shared by ordinary judgements and show time. The server time is read when the message is built,
// so call this at the moment being reported.
void SendOwnJudgements(std::vector<PANJUNG> rates, bool miss, bool showTime, bool isOriginal) {
  Client::Send<CS_PacketGameInGameReq>([&](auto& request) {
    request.echo = std::make_shared<PacketInGameEcho>();
    request.echo->panding = std::move(rates);
    request.echo->ismiss = miss;
    request.echo->isshowtime = showTime;
    request.echo->servertime = static_cast<int>(Client::Instance().ServerTime());
    request.echo->isoriginal = isOriginal;
  });
}

}  // namespace

// Song, stage and mode

void Room::ChangeMusicReq(int music, int diff, int speed, bool rand) {
  SCRIPTED_STATIC(Room, ChangeMusicReq, music, diff, speed, rand);
  Client::Send<CS_PacketChangeMusicRes>([&](auto& request) {
    request.musicid = music;
    request.diff = diff;
    request.speed = speed;
    request.isrand = rand;
  });
}

void Room::ChangeStageReq(int stageid, bool rand) {
  SCRIPTED_STATIC(Room, ChangeStageReq, stageid, rand);
  Client::Send<CS_PacketChangeStageReq>([&](auto& request) {
    request.stageid = stageid;
    request.isrand = rand;
  });
}

void Room::ChangeModeReq(int gamemode, bool rand) { SCRIPTED_STATIC(Room, ChangeModeReq, gamemode, rand); }
void Room::ChangeModeRes(const Bytes& ms) { SCRIPTED(Room, ChangeModeRes, ms); }
void Room::SetRoomRandomType() { SCRIPTED_STATIC(Room, SetRoomRandomType); }

// The song is chosen for the mode passed in, which may differ from the room's present one, while
// difficulty and speed are kept from the room.
void Room::RandMusicReq(int mode) {
  SCRIPTED_STATIC(Room, RandMusicReq, mode);
  if (!current) return;
  const PacketRoomInfo& room = *current->RoomInfo;
  int song = MusicManager::Instance().RandDanceSong(static_cast<Qm::GAMEMODE>(mode), room.diff);
  if (song) ChangeMusicReq(song, room.diff, room.speed, true);  // else the old song stays
}

bool Room::IsForDancing(int stageid) {
  SCRIPTED_STATIC(Room, IsForDancing, stageid);
  return stageid != Helper::GetGlobalConfig("KARAOKE_STAGE");
}

void Room::RandStageReq() {
  SCRIPTED_STATIC(Room, RandStageReq);
  std::vector<int> free;
  // Only stages with jurisdiction 0 qualify, and the karaoke stage is left out.
  for (auto [id, stage] : DataManager::Instance()._sceneDatas->GetUnits())
    if (stage->jurisdiction == 0 && IsForDancing(stage->id)) free.push_back(stage->id);
  // The empty list is ruled out first because there would be no element to pick. The upper bound
  // is used as exclusive: five stages give an index from 0 to 4.
  if (!free.empty()) ChangeStageReq(free[Random(0, static_cast<int>(free.size()))], true);
}

int Room::RandModeReq() {
  SCRIPTED_STATIC(Room, RandModeReq);
  if (!current) return 0;
  // An offset of 1 to 3 among four modes cannot lead back to the same one: mode 3 gives 4, 5 or 6,
  // and the last two wrap to 1 and 2. The caller gets the number before wrapping.
  int mode = BaseMode(*current->RoomInfo) + Random(1, 4);  // one of the other modes; ChangeModeReq wraps it
  ChangeModeReq(mode, true);
  return mode;
}

// ChangeMusicReq leaves RoomInfo untouched; the new song takes effect here, when the server
// answers. ChangeStageRes does the same for the stage.
void Room::ChangeMusicRes(const Bytes& ms) {
  SCRIPTED(Room, ChangeMusicRes, ms);
  auto answer = Message::Read<CS_PacketChangeMusicRes>(ms);
  auto& room = *RoomInfo;
  room.musicid = answer->musicid;
  room.diff = answer->diff;
  room.speed = answer->speed;
  room.randmusic = answer->isrand;
  Refresh();
}

void Room::ChangeStageRes(const Bytes& ms) {
  SCRIPTED(Room, ChangeStageRes, ms);
  auto answer = Message::Read<CS_PacketChangeStageRes>(ms);
  auto& room = *RoomInfo;
  room.stageid = answer->stageid;
  room.randstage = answer->isrand != 0;
  Refresh();
}

// Getting ready

void Room::ReadyGameReq(bool ready) {
  SCRIPTED_STATIC(Room, ReadyGameReq, ready);
  // The slot's own flag is not set here. It changes in ReadyGameRes, which handles the player's
  // own slot and the others alike.
  Client::Send<CS_PacketRoomReadyReq>([&](auto& request) { request.ready = ready; });
}

void Room::ReadyGameRes(const Bytes& ms) {
  SCRIPTED(Room, ReadyGameRes, ms);
  auto answer = Message::Read<CS_PacketRoomReadyRes>(ms);
  // The order matters: a message that arrives before the slot list is dropped first, then a
  // refused one, and the slot number is checked last, before it is used as an index.
  if (Players.empty() || !Helper::CheckServerErrorCode(answer->res) || !IsSlot(answer->slot, "ReadyGameRes"))
    return;
  Players[answer->slot]->ready = answer->ready;
  Refresh();
  // Each change of a ready flag decides the countdown anew, so a dancer who withdraws stops it.
  if (!AllPlayerExistAndReady()) return StopCountdown();
  const int firstWait = Helper::GetGlobalConfig("ROOM_START_TIME_1");
  const int sinceNo = static_cast<int>(Time::Real() - lastNotStartTime);
  // Soon after the master declined to start, the longer wait is continued rather than cut to the
  // first one. Say the settings 1, 4 and 5 are 10, 30 and 40: 5 seconds after the refusal, 5 < 20
  // holds and 35 seconds remain; after 25 seconds it fails and the wait is 10.
  const bool hasJustSaidNo = sinceNo < Helper::GetGlobalConfig("ROOM_START_TIME_4") - firstWait;
  StartCountdown(hasJustSaidNo ? Helper::GetGlobalConfig("ROOM_START_TIME_5") - sinceNo : firstWait);
}

void Room::NotStartGameReq() {
  SCRIPTED_STATIC(Room, NotStartGameReq);
  Client::Send<CS_PacketRoomDonotStartReq>();
}

void Room::NotStartGameRes(const Bytes& ms) {
  SCRIPTED(Room, NotStartGameRes, ms);
  // ReadyGameRes measures from this moment, so a ready flag that changes later resumes the wait
  // begun below instead of starting it over.
  lastNotStartTime = static_cast<float>(Time::Real());
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_RoomMasterNotStart, {});
  if (AllPlayerExistAndReady()) StartCountdown(Helper::GetGlobalConfig("ROOM_START_TIME_5"));
}

void Room::CheckCountdown() {
  SCRIPTED(Room, CheckCountdown);
  // This can only stop the countdown. Starting it is left to ReadyGameRes and NotStartGameRes,
  // which know how long it should be.
  if (!AllPlayerExistAndReady()) StopCountdown();
}

bool Room::PlayerTeamOk() {
  SCRIPTED(Room, PlayerTeamOk);
  return true;
}

bool Room::MayStart() {
  SCRIPTED(Room, MayStart);
  constexpr int kCouples = 2;
  // Readiness is tested first and at most one tip appears. Empty slots do not block the start
  // here, unlike in the countdown's check.
  if (!AllPlayerReady())
    TopUI::Instance().ShowTip(kNotAllReady);
  else if (PlayerTeamOk())
    return true;
  else if (RoomInfo->teammode == kCouples)
    TopUI::Instance().ShowTip(kNeedsTwoCouples);
  else
    TopUI::Instance().ShowTip(kNeedsEvenTeams);
  return false;
}

// The round. Its flow is in scripts.

void Room::StartGameReq(int guildsongid) {
  SCRIPTED_STATIC(Room, StartGameReq, guildsongid);
  Client::Send<CS_PacketGameStartReq>([&](auto& request) { request.guildbattle_songid = guildsongid; });
  // The countdown ends with the request, not with the server's answer, so it cannot run on while
  // the answer is awaited.
  StopCountdown();
}

void Room::StartGameRes(const Bytes& ms) { SCRIPTED(Room, StartGameRes, ms); }
void Room::StartGame(bool replay) { SCRIPTED(Room, StartGame, replay); }
void Room::EnterDanceGameFinish() { SCRIPTED(Room, EnterDanceGameFinish); }
void Room::GetGameSyncRes(const Bytes& ms) { SCRIPTED(Room, GetGameSyncRes, ms); }
void Room::GetGameScoreRes(const Bytes& ms) { SCRIPTED(Room, GetGameScoreRes, ms); }
void Room::GameEndRes(const Bytes& ms) { SCRIPTED(Room, GameEndRes, ms); }
void Room::ShowResults(std::vector<std::shared_ptr<PacketRecord>> records) {
  SCRIPTED(Room, ShowResults, records);
}
void Room::BackToWaiting() { SCRIPTED(Room, BackToWaiting); }
void Room::WaitingRoomAutoReady() { SCRIPTED_STATIC(Room, WaitingRoomAutoReady); }

void Room::SelectDanceGameMode() {
  SCRIPTED(Room, SelectDanceGameMode);
  constexpr const char* kWindows[] = {"ClassicsDanceWindow", "DanceControllerWindow", "TaiguDanceWindow",
                                      "BubbleDanceWindow"};
  const int mode = RoomInfo ? BaseMode(*RoomInfo) : 0;
  // The modes count from 1 and the windows from 0, hence the bounds and the subtraction: gamemode
  // 102 has base mode 2 and opens the window at index 1. A missing RoomInfo gives 0 and ends here
  // too.
  if (mode < 1 || mode > std::ssize(kWindows)) return LogError(Format("No window plays the mode {0}", mode));
  UIManager::OpenWindow(kWindows[mode - 1]);
}

void Room::SendGameSyncReq() {
  SCRIPTED_STATIC(Room, SendGameSyncReq);
  Client::Send<CS_PacketGameSyncReq>();
}

void Room::SendGameScore(std::vector<PANJUNG> rates, bool miss, bool showTime, bool isoriginal) {
  SCRIPTED_STATIC(Room, SendGameScore, rates, miss, showTime, isoriginal);
  // The list may be moved from only here, after the SCRIPTED line has read it.
  SendOwnJudgements(std::move(rates), miss, showTime, isoriginal);
}

void Room::SendGameCombo(int combo) {
  SCRIPTED_STATIC(Room, SendGameCombo, combo);
  Client::Send<CS_PacketSendComboReq>([&](auto& request) { request.num = combo; });
}

void Room::SendGameShowTime(int index, bool isok, bool isfinal) {
  SCRIPTED_STATIC(Room, SendGameShowTime, index, isok, isfinal);
  // Show time is reported in two messages: first an echo with no judgements, whose miss flag is
  // the reverse of isok, then the result with its order number.
  SendOwnJudgements({}, !isok, true, false);
  Client::Send<CS_PacketSendShowtimeReq>([&](auto& request) {
    request.isok = isok;
    request.isfinal = isfinal;
    request.order = index;
  });
}

void Room::SendGameExpression(int expression) {
  SCRIPTED_STATIC(Room, SendGameExpression, expression);
  Client::Send<CS_PacketSendFaceReq>([&](auto& request) { request.faceid = expression; });
}

void Room::GameEndReq(int score) {
  SCRIPTED_STATIC(Room, GameEndReq, score);
  LogInfo(Format("Send GameEndReq, score : {0}", score));
  // Only the score is sent and nothing changes locally; the round's end is handled in GameEndRes.
  Client::Send<CS_PacketGameEndReq>([&](auto& request) { request.score = score; });
}
