// Guild battle runs: other players' runs are downloaded as opponents, the own run is uploaded.
#include <limits>

#include "client/core/dir_container.hpp"
#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/resources/seven_zip_helper.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/sort.hpp"
#include "engine/data/lzma.hpp"
#include "engine/device/files.hpp"

using namespace Qm;

namespace {

// The last two digits of a game mode choose its recorder, so mode 102 is handled like mode 2.
constexpr int kFalling = 2, kModesInFamily = 100;
constexpr std::uint64_t kLongestRun = 4 << 20;  // bytes, decompressed
// Values of _upfileres, where 0 means that no failure is known. CheckUpload appends the number to
// the message for the player.
enum Failure { kNotSaved = 1, kNotPacked = 2, kNotSent = 3, kRefused = 5 };
enum Language { kUploadFailed = 4350, kNoAnswer = 4351 };

int Self() { return RoleManager::Instance().UID(); }
std::string PathInMuseum(const std::string& name) { return DirContainer::Instance().museum() + "/" + name; }
auto BelongsTo(int usersn) {
  return [usersn](auto& record) { return record->usersn == usersn; };
}

// Merges the due entries of all runs, taking from each run only those of its player.
template <class Group, class Entries>
std::shared_ptr<Group> Merged(const std::vector<std::shared_ptr<Group>>& groups,
                              const std::vector<int>& players, float time, Entries Group::* entries) {
  // Stays null if no run has anything due at this time. If a run has a group but no entry of its
  // player, the result exists and is empty.
  Held<Group> all;
  for (std::size_t run = 0; run < groups.size(); ++run) {
    if (!groups[run]) continue;
    if (!all) all = std::make_shared<Group>();
    all->time = time;
    // Index run must mean the same run in groups and in players. The entries are shared with the
    // recorder's group, not copied.
    for (auto& entry : (*groups[run]).*entries)
      if (entry->id == players[run]) ((*all).*entries).push_back(entry);
  }
  return all;
}

}  // namespace

// Lists the players in the order of _roomInfos. The unchecked access to the first player and its
// baseinfo relies on LoadRec, which adds no header without them.
std::vector<int> GuildBattleMgr::PlayersOfRuns() const {
  std::vector<int> numbers;
  for (auto& info : _roomInfos) numbers.push_back(info->players.at(0)->baseinfo->usersn);
  return numbers;
}

// Empties the lists that are indexed by run together, since a leftover in one would shift its
// match with the others. DelHisRoleData has to run before this, because the replaced slots are
// kept in _deluserinfos.
void GuildBattleMgr::Clear() {
  SCRIPTED(GuildBattleMgr, Clear);
  _roomInfos.clear();
  _gameRecorders.clear();
  _deluserinfos.clear();
  _battletime.clear();
  _notesslot = 0;
  UpRecordFinish = false;
}

// Fetching and loading

std::string GuildBattleMgr::PathOf(int usersn, int songid) {
  SCRIPTED(GuildBattleMgr, PathOf, usersn, songid);
  return PathInMuseum(Format("{0}_{1}.replay", usersn, songid));
}

// Stores a downloaded run under the name that PathOf gives for its player and song. Nothing is
// loaded here; LoadRec does that from the file. The limit passed to Unpack bounds the size of the
// unpacked run, and an answer without a replay is unpacked as empty bytes.
void GuildBattleMgr::onBattleFileDownRes(const Bytes& ms) {
  SCRIPTED(GuildBattleMgr, onBattleFileDownRes, ms);
  const auto answer = Message::Read<CS_PacketBattleReplayRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE) return;  // the window tells the player
  const std::string path = PathOf(answer->playersn, answer->id);
  Files::Delete(path);  // else an old run would be used if the new one is damaged
  try {
    Files::Write(path, Lzma::Unpack(answer->replay.value_or(Bytes()), kLongestRun));
  } catch (const std::exception& error) {
    LogError(Format("The run of player {0} is damaged: {1}", answer->playersn, error.what()));
  }
}

// Both values are read just to move the stream on to the room's data, so their order and types
// must match the layout of the file.
Held<RoomInfoRecord> GuildBattleMgr::GetRoomInfo(ByteReader& stream) {
  SCRIPTED(GuildBattleMgr, GetRoomInfo, stream);
  stream.Get<std::int32_t>();  // format version
  stream.GetText();            // client version
  return GameRecordManager::Instance().GetRoomInfo(stream);
}

// Untrusted input from another player: validates what the match relies on.
bool GuildBattleMgr::LoadRec(std::string file) {
  SCRIPTED(GuildBattleMgr, LoadRec, file);
  try {
    const Bytes bytes(Files::Read(file).value_or(""));
    ByteReader stream(bytes);
    const auto head = GetRoomInfo(stream);
    const int mode = head->roominfo ? static_cast<int>(head->roominfo->gamemode) % kModesInFamily : 0;
    const auto make = GameRecordManager::Modes().find(mode);
    // A mode whose recorder is not a DanceRecorder gives null here and is reported like an unknown
    // mode.
    const auto recorder = make == GameRecordManager::Modes().end()
                              ? nullptr
                              : std::dynamic_pointer_cast<DanceRecorder>(make->second());
    if (!recorder) return LogError(Format("The run {0} has an unknown mode: {1}", file, mode)), false;
    recorder->Load(bytes);
    if (head->players.empty() || !head->players[0]->baseinfo) throw DamagedRecording("it has no player");
    const int usersn = head->players[0]->baseinfo->usersn;
    auto& results = recorder->baseInfo->results;
    const auto his = std::ranges::find_if(results, BelongsTo(usersn));
    // The player's own run is refused as well, because GetBattaleTime and DelHisUserResult tell
    // the player from the opponents by user number alone.
    if (usersn == Self() || his == results.end()) throw DamagedRecording("it has no result of its player");
    // Brings the result of the recorded player to the front, where AddHisUserResult takes it from,
    // whatever place he had in his match.
    std::swap(results.front(), *his);
    head->players[0]->ismaster = false;
    head->players[0]->ready = true;
    _roomInfos.push_back(head);
    _gameRecorders.push_back(recorder);
    // The size after the push is the slot: the first run gets 1, the second 2. Slot 0 stays with
    // the player, as in AddHisRoleData and SortScoreRankBySlotFun.
    results.front()->slot = static_cast<int>(_gameRecorders.size());
    return true;
  } catch (const std::exception& error) {
    LogError(Format("The run {0} cannot be danced against: {1}", file, error.what()));
    return false;
  }
}

void GuildBattleMgr::LoadTmpData() {
  SCRIPTED(GuildBattleMgr, LoadTmpData);
  Clear();
  // Set after Clear, which empties the places.
  _battletime = {1, 2, 3};
  for (int number : {2, 10, 20}) LoadRec(PathInMuseum(Format("{0}.replay", number)));
}

// Opponents in the room

void GuildBattleMgr::AddHisRoleData(Slots& list) {
  SCRIPTED(GuildBattleMgr, AddHisRoleData, list);
  _deluserinfos.clear();
  for (std::size_t run = 0; run < _roomInfos.size() && run + 1 < list.size(); ++run) {
    _deluserinfos.push_back(list[run + 1]);
    list[run + 1] = _roomInfos[run]->players.at(0);
  }
}

// Restores as many slots as AddHisRoleData has replaced, so it needs the same list in the same
// order.
void GuildBattleMgr::DelHisRoleData(Slots& list) {
  SCRIPTED(GuildBattleMgr, DelHisRoleData, list);
  for (std::size_t run = 0; run < _deluserinfos.size() && run + 1 < list.size(); ++run)
    list[run + 1] = _deluserinfos[run];
}

// Opponents in the match

Held<DanceIntIntIntRecords> GuildBattleMgr::GetDanceIntIntIntRecords(float time) {
  SCRIPTED(GuildBattleMgr, GetDanceIntIntIntRecords, time);
  std::vector<std::shared_ptr<DanceIntIntIntRecords>> due;
  // Keeps one element per run even where it is null, so that the positions still match
  // PlayersOfRuns in Merged.
  for (auto& recorder : _gameRecorders) due.push_back(recorder->GetPlayerActions(time));
  return Merged(due, PlayersOfRuns(), time, &DanceIntIntIntRecords::actions);
}

Held<DanceIntIntRecords> GuildBattleMgr::GetDanceIntIntRecords(float time) {
  SCRIPTED(GuildBattleMgr, GetDanceIntIntRecords, time);
  std::vector<std::shared_ptr<DanceIntIntRecords>> due;
  for (auto& recorder : _gameRecorders) due.push_back(recorder->GetPlayerScore(time));
  return Merged(due, PlayersOfRuns(), time, &DanceIntIntRecords::scores);
}

// Tie-breaker: smaller comes first. A playback uses the places saved with the run.
float GuildBattleMgr::GetBattaleTime(int sn) {
  SCRIPTED(GuildBattleMgr, GetBattaleTime, sn);
  auto& records = GameRecordManager::Instance();
  // Falls back to the position itself if no place is stored for it, so runs without places rank in
  // the order they were loaded.
  const auto place = [&](auto& times, std::size_t at) {
    return static_cast<float>(at < times.size() ? times[at] : at);
  };
  if (records.IsReplay() && records.CurRecorder()) {
    auto& info = *records.CurRecorder()->roomInfo;
    for (std::size_t slot = 0; slot < info.players.size(); ++slot)
      if (info.players[slot]->baseinfo && info.players[slot]->baseinfo->usersn == sn)
        return place(info.battletime, slot);
    return static_cast<float>(sn);
  }
  // The largest float puts the player behind every opponent with the same score.
  if (sn == Self()) return std::numeric_limits<float>::max();
  for (std::size_t run = 0; run < _roomInfos.size(); ++run)
    if (PlayersOfRuns()[run] == sn) return place(_battletime, run);
  // A number that belongs to no run still yields a fixed value, so comparing the same two players
  // gives the same order each time.
  return static_cast<float>(sn);
}

// Returns -1 if the first player ranks higher. 900 against 800 gives -1; at 900 each, the player
// against an opponent gives 1, as GetBattaleTime returns the largest value for the player.
int GuildBattleMgr::SortScoreRankFun(int sn1, int score1, int sn2, int score2) {
  SCRIPTED(GuildBattleMgr, SortScoreRankFun, sn1, score1, sn2, score2);
  if (score1 != score2) return score1 > score2 ? -1 : 1;
  const float time1 = GetBattaleTime(sn1), time2 = GetBattaleTime(sn2);
  return time1 < time2 ? -1 : time1 > time2 ? 1 : 0;
}

int GuildBattleMgr::SortScoreRankBySlotFun(int slot1, int score1, int slot2, int score2) {
  SCRIPTED(GuildBattleMgr, SortScoreRankBySlotFun, slot1, score1, slot2, score2);
  const auto runs = PlayersOfRuns();
  // With two runs the slots 0 to 2 are known, and slot 2 is runs[1]. Any other slot makes the
  // comparison a tie.
  auto isKnown = [&](int slot) { return slot >= 0 && slot <= std::ssize(runs); };
  auto playerIn = [&](int slot) { return slot ? runs[static_cast<std::size_t>(slot - 1)] : Self(); };
  if (!isKnown(slot1) || !isKnown(slot2)) return 0;
  return SortScoreRankFun(playerIn(slot1), score1, playerIn(slot2), score2);
}

// Appends the opponents' results, shared with their recorders, and ranks them together with those
// already in the list. DelHisUserResult undoes this by user number, since sorting has mixed the
// positions.
void GuildBattleMgr::AddHisUserResult(Results& records) {
  SCRIPTED(GuildBattleMgr, AddHisUserResult, records);
  for (auto& recorder : _gameRecorders) records.push_back(recorder->baseInfo->results.at(0));
  Sort(records, [this](auto& one, auto& other) {
    return SortScoreRankFun(one->usersn, one->score, other->usersn, other->score);
  });
}

void GuildBattleMgr::DelHisUserResult(Results& records) {
  SCRIPTED(GuildBattleMgr, DelHisUserResult, records);
  std::erase_if(records, std::not_fn(BelongsTo(Self())));
}

// The player's own run

bool GuildBattleMgr::SaveRec(std::string path) {
  SCRIPTED(GuildBattleMgr, SaveRec, path);
  const auto recorder = GameRecordManager::Instance().Dance();
  if (!recorder) return false;
  std::vector<int> order = PlayersOfRuns();
  order.insert(order.begin(), Self());
  Sort(order, [this](int one, int other) { return GetBattaleTime(one) < GetBattaleTime(other) ? -1 : 0; });
  auto& info = *recorder->roomInfo;
  info.battletime.clear();
  // Runs up to and including the number of runs, because the player's slot comes on top. A slot
  // without a player from the order gets -1.
  for (std::size_t slot = 0; slot <= _gameRecorders.size(); ++slot) {
    const auto player = slot < info.players.size() ? info.players[slot]->baseinfo : nullptr;
    const auto place = player ? std::ranges::find(order, player->usersn) : order.end();
    info.battletime.push_back(place == order.end() ? -1 : static_cast<int>(place - order.begin()));
  }
  if (info.roominfo && static_cast<int>(info.roominfo->gamemode) % kModesInFamily == kFalling)
    recorder->ClearSelfHitTouch();
  return recorder->Save(path);
}

// Saves, packs and sends the run, and notes in _upfileres the step that failed. Both outcome
// fields are reset first, because CheckUpload reads them as "still waiting" while neither is set.
void GuildBattleMgr::UpRecord() {
  SCRIPTED(GuildBattleMgr, UpRecord);
  UpRecordFinish = false;
  _upfileres = 0;
  const std::string file = PathInMuseum("guildbattletmp.replay"), packed = file + ".7z";
  Files::Delete(file);
  const auto recorder = GameRecordManager::Instance().Dance();
  if (!recorder) return void(_upfileres = kNotSaved);
  // Omits the touches: opponents do not need them, and too many would exceed a message's size.
  auto touches = std::exchange(recorder->baseInfo->selfHitTouchs, {});
  const bool isSaved = SaveRec(file);
  // Put back before the result of saving is looked at, so the recorder in memory regains its
  // touches on failure, too.
  recorder->baseInfo->selfHitTouchs = std::move(touches);
  if (!isSaved) return void(_upfileres = kNotSaved);
  // With the old package gone, a failed compression shows as a missing file below instead of
  // sending the previous run again.
  Files::Delete(packed);
  SevenZipHelper::CompressFile(file, packed);
  const auto bytes = Files::Read(packed);
  if (!bytes) return void(_upfileres = kNotPacked);
  const bool isSent = Client::Send<CS_PacketBattleUploadFileReq>([&](auto& request) {
    request.id = _batsongid;
    request.replay = Bytes(*bytes);
  });
  if (!isSent) _upfileres = kNotSent;  // disconnected, or the run exceeds a message's size
}

// Just records the outcome; the next CheckUpload timer acts on it.
void GuildBattleMgr::onBattleUpLoadFileRes(const Bytes& ms) {
  SCRIPTED(GuildBattleMgr, onBattleUpLoadFileRes, ms);
  const auto answer = Message::Read<CS_PacketBattleUploadFileRes>(ms);
  UpRecordFinish = answer->res == ret_error_code::ERROR_NONE;
  if (UpRecordFinish) return;
  LogError(Format("The server refuses the run: {0}", static_cast<int>(answer->res)));
  _upfileres = kRefused;
}

void GuildBattleMgr::WaitShowResult() {
  SCRIPTED(GuildBattleMgr, WaitShowResult);
  // Drops the timers of an earlier wait, which would otherwise report a second time.
  StopAwaitingUpload();
  // With a limit of 20 there is one check at each second from 1 to 20, and OnNoAnswer follows at
  // 21, after the last check.
  for (int second = 1; second <= _maxwaitupfiletime; ++second)
    TimerManager::Instance().AddTimer(static_cast<float>(second), {this, &GuildBattleMgr::CheckUpload});
  TimerManager::Instance().AddTimer(static_cast<float>(_maxwaitupfiletime + 1),
                                    {this, &GuildBattleMgr::OnNoAnswer});
}

void GuildBattleMgr::StopAwaitingUpload() {
  TimerManager::Instance().DelTimer({this, &GuildBattleMgr::CheckUpload});
  TimerManager::Instance().DelTimer({this, &GuildBattleMgr::OnNoAnswer});
}

void GuildBattleMgr::CheckUpload(Args) {
  if (!Room::CurrentRoom()) return StopAwaitingUpload();  // the player has left meanwhile
  if (!UpRecordFinish && !_upfileres) return;
  // Comes before any window opens, so that neither the remaining checks nor OnNoAnswer can open
  // another one.
  StopAwaitingUpload();
  UpRecordFinish ? ShowResult()
                 : OfferToLeave(Helper::GetLanguage(kUploadFailed) + std::to_string(_upfileres));
}

void GuildBattleMgr::OnNoAnswer(Args) {
  if (Room::CurrentRoom()) OfferToLeave(Helper::GetLanguage(kNoAnswer));
}

// Players who stay see their results anyway: the server counted the score itself.
void GuildBattleMgr::OfferToLeave(const std::string& why) {
  Box::Ask("guild_battle", why, [this](bool leaves) { leaves ? ForceLeaveRoom() : ShowResult(); }, {"leave"});
}

// Does nothing once the recorder or the room is gone, which can happen while the question of
// OfferToLeave is still open.
void GuildBattleMgr::ShowResult() {
  const auto recorder = GameRecordManager::Instance().Dance();
  const auto& room = Room::CurrentRoom();
  if (recorder && room)
    UIManager::OpenWindow("DanceResultWindow", {recorder->baseInfo->results, room->RoomInfo->teammode});
}

void GuildBattleMgr::ForceLeaveRoom() {
  SCRIPTED(GuildBattleMgr, ForceLeaveRoom);
  Room::LeaveRoomReq(nullptr);
}
