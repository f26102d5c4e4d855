// Starts a run: refreshes the song's data, downloads the best opponents, creates a room and starts its round.
#include <ranges>

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/guilds/battle/battle_detail_window.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/random.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"

using namespace Qm;

namespace {
// Limits the replays that are requested, not the runs that are looked at.
constexpr std::size_t kOpponents = 3;
constexpr float kPatience = 15;  // seconds, for the downloads and again for the room
constexpr int kBattleTeams = 4;
const std::string kMask = "GuildBattleMaskWindow";
}  // namespace

bool GuildBattleBatDetailWindow::StartPreparing(const Song& song) {
  // A current room, an awaited room and pending downloads each belong to a start under way. Going
  // on would overwrite `_batsongid`, by which the answers to that start are recognised.
  if (Room::CurrentRoom() || waitsForRoom || !awaited.empty()) return false;  // a run is starting
  if (!MusicManager::Instance().GetDanceSongData(static_cast<std::uint32_t>(song->musicid))) {
    TopUI::Instance().ShowTip(Helper::GetLanguage("match_new_song"));
    return false;
  }
  _batsongid = song->id;
  // The mask opens before the caller sends anything, so no second tap can come between the request
  // and its answer.
  UIManager::OpenWindow(kMask);
  return true;
}

void GuildBattleBatDetailWindow::onBatClick(Song song) {
  SCRIPTED(GuildBattleBatDetailWindow, onBatClick, song);
  if (!StartPreparing(song)) return;
  // The run goes on when the song information arrives, which makes the choice of opponents rest on
  // current results.
  _battag = true;
  GuildBattleMgr::Instance().SendSongInfoReq();
}

void GuildBattleBatDetailWindow::onReBat1Click(Song song) {
  SCRIPTED(GuildBattleBatDetailWindow, onReBat1Click, song);
  onBatClick(song);
}

void GuildBattleBatDetailWindow::onReBatClick(Song song) {
  SCRIPTED(GuildBattleBatDetailWindow, onReBatClick, song);
  // A retry has to be bought first. `_battag` stays unset until the purchase is confirmed, so song
  // information that arrives in between does not start an unpaid run.
  if (!StartPreparing(song)) return;
  // If nothing was asked, no answer will come to end the preparation, so it is undone here.
  if (!AskedOnce::Ask<CS_PacketBattleBuyTimesReq>([&](auto& request) { request.id = song->id; }))
    CancelStart();
}

void GuildBattleBatDetailWindow::onGuildBattleBuyTimesRes(const Bytes& ms) {
  SCRIPTED(GuildBattleBatDetailWindow, onGuildBattleBuyTimesRes, ms);
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketBattleBuyTimesRes>(ms)->res)) return CancelStart();
  _battag = true;
  GuildBattleMgr::Instance().SendSongInfoReq();
}

// Ends a preparation whether it failed or succeeded: GetRoomSlotlistRes calls it too. `_batsongid`
// and the recordings and times in GuildBattleMgr are left alone, as the round still needs them.
void GuildBattleBatDetailWindow::CancelStart() {
  _battag = waitsForRoom = false;
  awaited.clear();
  TimerManager::Instance().DelTimer({this, &GuildBattleBatDetailWindow::OnTimeout});
  UIManager::CloseWindow(kMask);
}

// Fetches the best runs of both guilds.
void GuildBattleBatDetailWindow::FetchRuns(const GuildBattles::Runs& runs) {
  auto& battle = GuildBattleMgr::Instance();
  battle.Clear();
  awaited.clear();
  // Goes through the sorted runs until three are requested. The player's own run and incomplete
  // ones are skipped without using up a place: own, A, incomplete B, C, D, E leads to requests for
  // A, C and D.
  for (auto& run : battle.GetSortUserSongInfo(runs, _batsongid)) {
    if (awaited.size() == kOpponents) break;
    if (run->usersn == RoleManager::Instance().UID() || !run->iscomplete) continue;
    Client::Send<CS_PacketBattleReplayReq>([&](auto& request) {
      request.id = _batsongid;
      request.playersn = run->usersn;
    });
    awaited.push_back(run->usersn);
    // Times are added in the order of the requests, which onBattleFileDownRes relies on when it
    // removes one.
    battle._battletime.push_back(static_cast<float>(run->sec));
  }
  // With no opponent to wait for, no answer would ever trigger the next step, so it is taken
  // directly.
  if (awaited.empty()) return BeginGuildBattle();
  TimerManager::Instance().AddTimer(kPatience, {this, &GuildBattleBatDetailWindow::OnTimeout});
}

// Removes the opponent of a refused or damaged run.
void GuildBattleBatDetailWindow::onBattleFileDownRes(const Bytes& ms) {
  SCRIPTED(GuildBattleBatDetailWindow, onBattleFileDownRes, ms);
  const auto answer = Message::Read<CS_PacketBattleReplayRes>(ms);
  // std::erase returns how many entries it removed, so an answer for a player who is not awaited,
  // or a repeated one, also ends here.
  if (answer->id != _batsongid || !std::erase(awaited, answer->playersn)) return;  // answer to an earlier try
  auto& battle = GuildBattleMgr::Instance();
  const std::string path = battle.PathOf(answer->playersn, answer->id);
  bool isLoaded = false;
  if (Helper::CheckServerErrorCode(answer->res)) {
    // A success code is not sufficient; the recording must exist as a file and load.
    isLoaded = Files::Exists(path) && battle.LoadRec(path);
    if (!isLoaded) {
      LogError(path + "_file save fail!");
      LogError(std::string(Files::Exists(path) ? "True" : "False") + "_file!");
    }
  }
  // The number of loaded recordings is the index of the failed one's time, provided that answers
  // come in the order of the requests. If A has loaded and B fails, `loaded` is 1 and the time at
  // index 1, B's, goes; C's moves up to match the next recording.
  const std::size_t loaded = battle._gameRecorders.size();
  if (!isLoaded && loaded < battle._battletime.size())
    battle._battletime.erase(battle._battletime.begin() + static_cast<std::ptrdiff_t>(loaded));
  if (awaited.empty()) BeginGuildBattle();
}

void GuildBattleBatDetailWindow::OnTimeout(Args) {
  // One timer serves two phases. With no download pending it was the room that took too long, so
  // the attempt ends and a room that exists after all is left.
  if (awaited.empty()) {
    CancelStart();
    if (Room::CurrentRoom()) Room::LeaveRoomReq();
    return;
  }
  awaited.clear();
  auto& battle = GuildBattleMgr::Instance();
  // Downloads that are too slow are given up, and the run starts with the opponents at hand.
  // Cutting the times to the number of recordings keeps the two lists equally long.
  battle._battletime.resize(battle._gameRecorders.size());
  UIManager::OpenWindow(kMask);  // the mask has timed out by now
  BeginGuildBattle();
}

void GuildBattleBatDetailWindow::BeginGuildBattle() {
  SCRIPTED(GuildBattleBatDetailWindow, BeginGuildBattle);
  // The timer may still be the one for the downloads; left running, it would cut short the wait
  // for the room.
  TimerManager::Instance().DelTimer({this, &GuildBattleBatDetailWindow::OnTimeout});
  // The song is looked up by id in the current information rather than kept from the tap, as a
  // refresh has come in since.
  const auto song = std::ranges::find(_songInfo->songinfo, _batsongid, &GuildBattleSongInfo::id);
  if (song == _songInfo->songinfo.end()) {
    LogError(Format("err songid:{0}", _batsongid));
    return CancelStart();
  }
  waitsForRoom = CreateRoom(**song);
  if (!waitsForRoom) return CancelStart();
  TimerManager::Instance().AddTimer(kPatience, {this, &GuildBattleBatDetailWindow::OnTimeout});
}

bool GuildBattleBatDetailWindow::CreateRoom(const GuildBattleSongInfo& song) {
  std::vector<int> stages;
  for (auto [id, stage] : DataManager::Instance()._sceneDatas->GetUnits())
    if (stage->jurisdiction == 0) stages.push_back(stage->id);
  if (stages.empty()) {
    LogError("no stage is open to everybody");
    return false;
  }
  // With five open stages `last` is 4; with a single one it is 1 instead of 0.
  const int last = std::max(static_cast<int>(stages.size()) - 1, 1);  // the last stage is for singing
  return Client::Send<CS_PacketRoomCreateReq>([&](auto& request) {
    request.roomname = Helper::GetLanguage(Texts::kComeAndDance);
    request.roomkind = ROOMKIND::ROOMKIND_GUILDBATTLE;
    request.gamemode = song.gamemode;
    request.passwd = Settings::GetText("GuildBattlePassword");
    request.randstage = true;
    request.stage = stages[static_cast<std::size_t>(Random(0, last))];
    request.randmusic = false;
    request.musicdiff = song.diff;
    request.musicid = song.musicid;
    request.teammode = kBattleTeams;
  });
}

void GuildBattleBatDetailWindow::OnRoomCreateRes(const Bytes& ms) {
  SCRIPTED(GuildBattleBatDetailWindow, OnRoomCreateRes, ms);
  // Failures count only while a battle room is awaited, so the creation of an ordinary room does
  // not disturb this window.
  if (waitsForRoom && Message::Read<CS_PacketRoomCreateRes>(ms)->res != ret_error_code::ERROR_NONE)
    CancelStart();
}

void GuildBattleBatDetailWindow::GetRoomSlotlistRes(const Bytes& ms) {
  SCRIPTED(GuildBattleBatDetailWindow, GetRoomSlotlistRes, ms);
  if (!waitsForRoom) return;  // slots of an ordinary room
  GuildBattleMgr::Instance()._batsongid = _batsongid;
  Room::StartGameReq(_batsongid);
  // The preparation is complete, and its timer has to go: OnTimeout would find no pending download
  // and leave the room just entered.
  CancelStart();
}

// Leaves the battle's room if the start is refused, as it has no window.
void GuildBattleBatDetailWindow::OnGameStartRes(const Bytes& ms) {
  SCRIPTED(GuildBattleBatDetailWindow, OnGameStartRes, ms);
  const bool isRefused = Message::Read<CS_PacketGameStartRes>(ms)->res != ret_error_code::ERROR_NONE;
  // The room may be gone by the time of the answer, and rooms of other kinds are not this window's
  // to leave.
  const auto& room = Room::CurrentRoom();
  if (isRefused && room && room->RoomInfo->roomkind == ROOMKIND::ROOMKIND_GUILDBATTLE) Room::LeaveRoomReq();
}

void GuildBattleBatDetailWindow::OnReconnect(Args news) {
  SCRIPTED(GuildBattleBatDetailWindow, OnReconnect, news);
  if (!IsOpen() || !news.Get<bool>(1, false)) return;
  // Downloads need not be repeated here; their recordings are still in GuildBattleMgr, so creating
  // the room again is enough.
  if (waitsForRoom && !Room::CurrentRoom()) return BeginGuildBattle();  // the room's creation was lost
  if (waitsForRoom || !awaited.empty()) return;                         // the start continues, or times out
  // The request for song information may have been lost with the connection. It is repeated only
  // while the mask is up; once that has closed, the start is dropped below.
  if (_battag && UIManager::GetWindow(kMask)) return GuildBattleMgr::Instance().SendSongInfoReq();
  CancelStart();
  // No start is under way at this point, so a remaining room is left before the window goes back
  // to its normal updates.
  if (Room::CurrentRoom()) return Room::LeaveRoomReq();
  RequestUpdates();
}
