/*
 * Puts the player and configured partners into a packaged dance recording, saves the copy and
 * replays it. Start first leaves any current room and is called again a frame later. It then sets
 * gamemovietype, on which both the packaged recording and the path of the copy depend, so this has
 * to come before making and playing the copy. The player's data comes from _mine or, if that is
 * missing, from the server's answer to a request. Play replays the file found at getSavePath.
 */
#include "client/model/tutorial/dance_movie_mgr.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/dir_container.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/resources/resource_loader.hpp"
#include "engine/assets/text_asset.hpp"
#include "engine/base/properties.hpp"
#include "engine/device/files.hpp"

CLASS(DanceMovieMgr, LuaObjectBase);
PROPERTIES(DanceMovieMgr, gamemovietype, IsPlaying, IsGuide, _isqiangzhiyindao);
METHODS(DanceMovieMgr, Stop);
MAY_BE_NONE(DanceMovieMgr, ConverLocalRecordData, guildinfo);

namespace {

using Renaming = std::map<int, int>;  // recorded dancers' numbers -> new numbers
using OwnSlot = Qm::CS_PacketRoomSlotUserInfoRes;

std::string PackagedRecordingPath(DanceMovieMgr::GameType type) {
  using enum DanceMovieMgr::GameType;
  // The types taigu and result share one packaged recording, though getSavePath gives each its own
  // copy.
  const bool hasOwn = type == dance || type == music || type == paopao;
  return "DanceMovie/" + DanceMovieConfigCell::NameOf(hasOwn ? type : taigu) + ".bytes";
}

// A tutorial returns to where it began, so it starts on the square, once that is loaded.
void StartFromSquare(DanceMovieMgr::GameType type, bool isForced) {
  // The lambdas capture by value, because they run after this function has returned.
  Room::LeaveRoomReq([=] {
    Room::LeaveRoomeSceneFinish();
    TimerManager::Instance().AddFarmeTimer(1, [=](Args) { DanceMovieMgr::Instance().Start(type, isForced); });
  });
}

void MakePartner(Qm::PacketSlotUserInfo& slot, const Qm::Partner& partner, int id) {
  slot.baseinfo->nick = partner.name;
  slot.baseinfo->usersn = id;
  slot.baseinfo->defaultavatar.clear();
  // Parts of 0 or less are left out: hair 12 with coat 0 adds just 12 for the two.
  for (int part : {partner.hair, partner.coat, partner.face, partner.pant, partner.shoes, partner.one})
    if (part > 0) slot.baseinfo->defaultavatar.push_back(part);
  // Items and guild belong to the recorded dancer, so they must not stay with the partner.
  slot.iteminfo.clear();
  slot.guildinfo = nullptr;
  slot.ismaster = false;
}

void Rename(Qm::DanceGameBaseRecord& dance, const Renaming& ids) {
  auto rename = [&](int& id) {
    // Each number is looked up once, so renamings don't chain: with 1 to 5 and 5 to 1001, a
    // recorded 1 becomes 5. Numbers not in the map stay.
    if (auto found = ids.find(id); found != ids.end()) id = found->second;
  };
  for (auto& group : dance.playerAction)
    for (auto& action : group->actions) rename(action->id);
  for (auto& group : dance.playerScores)
    for (auto& score : group->scores) rename(score->id);
  for (auto& result : dance.results) rename(result->usersn);
}

// Only the player's own result is shown: a perfect one that earns nothing.
void LeaveOnlyPerfectResult(std::vector<std::shared_ptr<Qm::PacketRecord>>& results, int slot) {
  constexpr int kAllStars = 8, kGift = 12;
  // Stopping at one result keeps the list from becoming empty: if none has the player's slot, the
  // last one remains and is made perfect.
  for (auto each = results.begin(); each != results.end() && results.size() > 1;)
    each = (*each)->slot == slot ? each + 1 : results.erase(each);
  for (auto& result : results) {
    result->star_num = kAllStars;
    result->star_desc = -1;
    result->miss_heartgift = true;
    result->giftid = {kGift};
    result->base_gcash = result->base_exp = 0;
    result->rank_panding = Qm::RANK_PANDING::RANK_S;
  }
}

}  // namespace

DanceMovieMgr::DanceMovieMgr() {
  Listen<OwnSlot>({this, &DanceMovieMgr::onGetSelfInfo});
  Listen(MH_RESET, MA_RESET, {this, &DanceMovieMgr::AppReset});
}

void DanceMovieMgr::MinePacketUserInfoRecv(std::shared_ptr<Qm::PacketUserInfo> me) {
  SCRIPTED(DanceMovieMgr, MinePacketUserInfoRecv, me);
  // Kept until AppReset, so later tutorials need no request.
  _mine = me;
}

void DanceMovieMgr::ConverLocalRecordData() {
  SCRIPTED(DanceMovieMgr, ConverLocalRecordData);
  if (_mine && _mine->baseinfo)
    return PutPlayerIntoRecording(_mine->baseinfo, _mine->iteminfo, _mine->guildinfo);
  // No copy has been made when this returns; onGetSelfInfo makes it when the answer arrives.
  Client::Send<Qm::CS_PacketRoomSlotUserInfoReq>();
}

void DanceMovieMgr::ConverLocalRecordData(std::shared_ptr<Qm::PacketUserInfo> me) {
  SCRIPTED(DanceMovieMgr, ConverLocalRecordData, me);
  PutPlayerIntoRecording(me->baseinfo, me->iteminfo, me->guildinfo);
}
void DanceMovieMgr::ConverLocalRecordData(std::shared_ptr<Qm::PacketSlotUserInfo> me) {
  SCRIPTED(DanceMovieMgr, ConverLocalRecordData, me);
  PutPlayerIntoRecording(me->baseinfo, me->iteminfo, me->guildinfo);
}
void DanceMovieMgr::ConverLocalRecordData(std::shared_ptr<Qm::PacketBaseInfo> baseinfo, Items iteminfo,
                                          std::shared_ptr<Qm::PacketGuildInfo> guildinfo) {
  SCRIPTED(DanceMovieMgr, ConverLocalRecordData, baseinfo, iteminfo, guildinfo);
  PutPlayerIntoRecording(baseinfo, iteminfo, guildinfo);
}

void DanceMovieMgr::onGetSelfInfo(const Bytes& ms) {
  SCRIPTED(DanceMovieMgr, onGetSelfInfo, ms);
  const auto me = Message::Read<OwnSlot>(ms)->userinfo;
  if (me && me->baseinfo) PutPlayerIntoRecording(me->baseinfo, me->iteminfo, me->guildinfo);
}

void DanceMovieMgr::PutPlayerIntoRecording(std::shared_ptr<Qm::PacketBaseInfo> baseinfo, Items iteminfo,
                                           std::shared_ptr<Qm::PacketGuildInfo> guildinfo) {
  constexpr int kBeforePartners = 1000;
  // Checked before the old copy is deleted, so a call without a base record changes nothing on
  // disk.
  if (!baseinfo) ThrowNoObject(typeid(Qm::PacketBaseInfo));
  const std::string path = getSavePath();
  // Deleted first, so that after a failure below Play finds no file instead of an outdated copy.
  Files::Delete(path);
  const auto shipped = Common::ResourceLoader::Load<TextAsset>(PackagedRecordingPath(gamemovietype));
  if (!shipped) throw DamagedRecording(PackagedRecordingPath(gamemovietype) + " cannot be loaded");
  // A separate reader takes just the header, because the game mode must be known before a recorder
  // can be chosen. Load then gets the complete bytes.
  ByteReader header(shipped->bytes);
  const auto room = GetRoomInfo(header)->roominfo;
  // A recording without room info counts as mode 0. A mode that isn't listed, or whose recorder is
  // no DanceRecorder, ends with a log entry and no copy.
  const auto make = GameRecordManager::Modes().find(room ? static_cast<int>(room->gamemode) : 0);
  const auto recorder = make == GameRecordManager::Modes().end()
                            ? nullptr
                            : std::dynamic_pointer_cast<DanceRecorder>(make->second());
  if (!recorder) return LogError(PackagedRecordingPath(gamemovietype) + " has an unknown mode");
  recorder->Load(shipped->bytes);

  const RoleData& self = *RoleManager::Instance().SelfData();
  const auto& partners = DataManager::Instance()._Partner->GetUnits();
  Qm::RoomInfoRecord& info = *recorder->roomInfo;
  info.self = self.ID;
  Renaming ids;
  int placed = 0, ownSlotIndex = 0;
  // One dancer more than there are partners can be placed: with 3 partners, the player and three
  // others. Further recorded dancers stay as they are.
  for (int index = 0; index < std::ssize(info.players) && placed <= std::ssize(partners); ++index) {
    Qm::PacketSlotUserInfo& slot = *info.players[index];
    if (slot.slotstate != Qm::SLOT_STATE::STATE_EXIST || !slot.baseinfo) continue;
    // Read before the slot is overwritten, since Rename needs the old number as its key.
    const int recorded = slot.baseinfo->usersn;
    // The first occupied slot becomes the player's and also the room master's, whoever held that
    // role in the recording.
    if (placed == 0) {
      slot.baseinfo = baseinfo;
      slot.baseinfo->usersn = info.roominfo->mastersn = self.ID;
      slot.iteminfo = iteminfo;
      slot.guildinfo = guildinfo;
      slot.ismaster = true;
      info.roominfo->masternick = self.Name;
      // This index counts empty slots too, unlike placed, because results are matched by slot.
      ownSlotIndex = index;
    } else {
      // Partners get 1001, 1002 and so on. If the player's id is 1002, the second partner gets
      // 1000, which is free because placed is at least 1 here.
      const int id = kBeforePartners + placed;
      MakePartner(slot, *partners[placed - 1], id == self.ID ? kBeforePartners : id);  // not the player's id
    }
    ids[recorded] = slot.baseinfo->usersn;
    ++placed;
  }
  // Runs after the loop, when the map holds all replaced dancers; otherwise some actions and
  // scores would keep numbers that no longer match a slot.
  Rename(*recorder->baseInfo, ids);
  LeaveOnlyPerfectResult(recorder->baseInfo->results, ownSlotIndex);
  recorder->Save(path);
}

void DanceMovieMgr::Play() {
  SCRIPTED(DanceMovieMgr, Play);
  // Set before the replay begins. If that throws, Stop takes the flag back and the error still
  // reaches the caller.
  IsPlaying = Files::Exists(getSavePath());
  try {
    if (IsPlaying) GameRecordManager::Instance().ReplayGame(getSavePath());
  } catch (...) {
    Stop();
    throw;
  }
}

void DanceMovieMgr::Start(GameType type, bool isForced) {
  SCRIPTED(DanceMovieMgr, Start, type, isForced);
  // Returns before any member changes; the later call sets them.
  if (Room::CurrentRoom()) return StartFromSquare(type, isForced);
  _isqiangzhiyindao = isForced;
  gamemovietype = type;
  ConverLocalRecordData();
  Play();
}

Held<Qm::RoomInfoRecord> DanceMovieMgr::GetRoomInfo(ByteReader& stream) {
  // These two values are read only to move the stream on to the room info behind them.
  stream.Get<std::int32_t>();  // format version
  stream.GetText();            // client version
  return GameRecordManager::Instance().GetRoomInfo(stream);
}

std::string DanceMovieMgr::getSavePath() {
  SCRIPTED(DanceMovieMgr, getSavePath);
  return RoleData::StandFilePath(DirContainer::Instance().museum() + "/" +
                                 DanceMovieConfigCell::NameOf(gamemovietype) + ".replay");
}

void DanceMovieMgr::AppReset(Args pars) {
  SCRIPTED(DanceMovieMgr, AppReset, pars);
  Stop();
  // Without this, the next tutorial could show the player from before the reset.
  _mine = nullptr;
}
