/*
 * Sends the ladder's requests, keeps the latest standings and gives access to both fighters in two
 * ways. The slot getters search the live room, or the recorded one during a replay, at each call.
 * CacheData instead stores copies, which GetData returns later whatever has happened to the room
 * since.
 */
#include "client/model/ladder/ladder_mgr.hpp"

#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"

using namespace Qm;

CLASS(LadderMgr, LuaObjectBase);
FIELDS(LadderMgr, _left, _right, _lastladderinfo);
MAY_BE_NONE(LadderMgr, _left);
MAY_BE_NONE(LadderMgr, _right);
MAY_BE_NONE(LadderMgr, _lastladderinfo);
MAY_BE_NONE(LadderMgr, SetBattleData, info);
MAY_BE_NONE(LadderMgr, GetLeftSlotUserInfo, 0);
MAY_BE_NONE(LadderMgr, GetRightSlotUserInfo, 0);
MAY_BE_NONE(LadderMgr, GetData, 0);

namespace {

// Only an occupied slot with base info counts. Comparing the master test with `isMaster` lets one
// loop serve both sides: true finds the master's slot, false the first slot of anybody else. The
// result is null without a room or a matching slot.
LadderMgr::Fighter FindFighter(bool isMaster) {
  auto& records = GameRecordManager::Instance();
  auto room = records.IsReplay() ? records.GetRoom() : Room::CurrentRoom();
  if (!room) return nullptr;
  for (auto& slot : room->Players)
    if (slot->slotstate == SLOT_STATE::STATE_EXIST && slot->baseinfo &&
        (slot->baseinfo->usersn == room->RoomInfo->mastersn) == isMaster)
      return slot;
  return nullptr;
}

}  // namespace

LadderMgr::LadderMgr() { Listen<CS_PacketLadderInfoRes>({this, &LadderMgr::onLadderInfoRes}); }

void LadderMgr::SendLadderInfoReq() {
  SCRIPTED(LadderMgr, SendLadderInfoReq);
  Client::Send<CS_PacketLadderInfoReq>();
}

void LadderMgr::SendLadderPPReq(bool tag) {
  SCRIPTED(LadderMgr, SendLadderPPReq, tag);
  Client::Send<CS_PacketLadderPPReq>([&](auto& request) { request.ready = tag; });
}

void LadderMgr::onLadderInfoRes(const Bytes& stream) {
  SCRIPTED(LadderMgr, onLadderInfoRes, stream);
  // Each answer replaces the one before; nothing is merged.
  _lastladderinfo = Message::Read<CS_PacketLadderInfoRes>(stream);
}

void LadderMgr::SetBattleData(std::shared_ptr<CS_PacketLadderPPRes> res,
                              std::shared_ptr<CS_PacketLadderInfoRes> info) {
  SCRIPTED(LadderMgr, SetBattleData, res, info);
}

Held<LadderLevellist> LadderMgr::GetLadderLevelInfoByExp(int exp) {
  SCRIPTED(LadderMgr, GetLadderLevelInfoByExp, exp);
  return nullptr;
}

LadderMgr::Fighter LadderMgr::GetLeftSlotUserInfo() {
  SCRIPTED(LadderMgr, GetLeftSlotUserInfo);
  return FindFighter(true);
}

LadderMgr::Fighter LadderMgr::GetRightSlotUserInfo() {
  SCRIPTED(LadderMgr, GetRightSlotUserInfo);
  return FindFighter(false);
}

void LadderMgr::CacheData(Fighter left, Fighter right) {
  SCRIPTED(LadderMgr, CacheData, left, right);
  // Encoding and reading back makes separate objects, so later changes to the room's slots do not
  // reach the snapshots.
  RunGuarded("the copies of the ladder's fighters", [&] {
    _right = Message::Read<PacketSlotUserInfo>(right->Encode());
    _left = Message::Read<PacketSlotUserInfo>(left->Encode());
  });
}

LadderMgr::Fighter LadderMgr::GetData(int slot) {
  SCRIPTED(LadderMgr, GetData, slot);
  // Any number other than 0 means the right fighter.
  return slot == 0 ? _left : _right;
}
