// A room's slots, teams and master, and kicks.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/held.hpp"

using namespace Qm;

namespace {

constexpr int kYouAreHost = 277, kSentOut = 320, kWeddingIsOver = 4139;

// Zero stands for an empty slot, so such a slot never counts as the player, even while UID() is 0.
bool IsSelf(int usersn) { return usersn != 0 && usersn == RoleManager::Instance().UID(); }

// Shows a message in place of an open question.
void ReplaceMessageBox(const Box::Text& text) {
  // Closing comes first, so that it cannot take away the new text.
  UIManager::CloseWindow("MessageBoxWindow");
  Box::Tell(text);
}

}  // namespace

// Requests

void Room::GetRoomSlotReq(bool isEnterRoom) {
  SCRIPTED_STATIC(Room, GetRoomSlotReq, isEnterRoom);
  Client::Send<CS_PacketRoomSlotlistReq>();
  // The flag isn't part of the request. It is kept for later code, and a second call overwrites
  // it.
  _isEnterRoom = isEnterRoom;
}

void Room::LeaveRoomReq(MethodCallback1 taskLeave) {
  SCRIPTED_STATIC(Room, LeaveRoomReq, taskLeave);
  // Prints true when no callback was given.
  LogInfo(Format("Room LeaveRoomReq:{0}", !taskLeave));
  Client::Send<CS_PacketRoomLeaveReq>();
  sIsLeave = true;
  // Only stored here; a callback left from an earlier call is replaced.
  TaskLeaveCallback = taskLeave;
}

void Room::OperateSlotReq(int slot, int operate) {
  SCRIPTED_STATIC(Room, OperateSlotReq, slot, operate);
  Client::Send<CS_PacketOperateSlotReq>([&](auto& request) {
    request.slot = slot;
    request.operate = operate;
    if (CurrentRoom()) request.usersn = CurrentRoom()->SlotID(slot);
  });
}

void Room::RoomModifyReq(std::string name, std::string passwd) {
  SCRIPTED_STATIC(Room, RoomModifyReq, name, passwd);
  Client::Send<CS_PacketRoomModifyReq>([&](auto& request) {
    request.name = name;
    request.passwd = passwd;
    // Tells the server whether the name is unchanged. Without a current room it is false, and
    // RoomInfo isn't touched.
    request.samename = CurrentRoom() && name == CurrentRoom()->RoomInfo->roomname;
  });
}

void Room::ChangeMasterReq(int slot) {
  SCRIPTED(Room, ChangeMasterReq, slot);
  if (slot < 0) return;
  Client::Send<CS_PacketChangeMasterReq>([&](auto& request) {
    request.slot = slot;
    request.usersn = SlotID(slot);
  });
}

// Entering and leaving are in scripts.

void Room::GetRoomSlotlistRes(const Bytes& ms) { SCRIPTED(Room, GetRoomSlotlistRes, ms); }
void Room::EnterRoomNoticeRes(const Bytes& ms) { SCRIPTED(Room, EnterRoomNoticeRes, ms); }
void Room::LeaveRoomNoticeRes(const Bytes& ms) { SCRIPTED(Room, LeaveRoomNoticeRes, ms); }
void Room::LeaveRoomRes(const Bytes& ms) { SCRIPTED(Room, LeaveRoomRes, ms); }
void Room::OnQieHouTaiRes(const Bytes& ms) { SCRIPTED(Room, OnQieHouTaiRes, ms); }

void Room::OnNoticeUserUpdateRes(const Bytes& ms) {
  SCRIPTED(Room, OnNoticeUserUpdateRes, ms);
  // Nothing is taken from the notice itself; the whole slot list is fetched again, marked as not
  // being an entry.
  GetRoomSlotReq(false);
}

void Room::RoomModifyRes(const Bytes& ms) {
  SCRIPTED(Room, RoomModifyRes, ms);
  auto answer = Message::Read<CS_PacketRoomModifyRes>(ms);
  auto& room = *RoomInfo;
  room.roomname = answer->name;
  room.passwdstr = answer->passwd;
  Refresh();
}

// Being kicked

void Room::OperateSlotRes(const Bytes& ms) {
  SCRIPTED(Room, OperateSlotRes, ms);
  auto answer = Message::Read<CS_PacketOperateSlotRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res) || !IsSlot(answer->slot, "OperateSlotRes")) return;
  const auto operation = static_cast<OPERATION>(answer->operate);
  // Read before the slot is changed, as the steps below need to know who was in it.
  const int usersn = SlotID(answer->slot);
  if (operation == OPERATION::OPERATION_KICK_USER && IsSelf(usersn)) {
    // Has to be saved before ReturnToSquare, since RoomInfo goes with the room. After that call no
    // member may be used, so the function returns with a free function and a constant.
    sLastRoomKind = RoomInfo->roomkind;
    ReturnToSquare([] { LeaveRoomeSceneFinish(); });  // destroys this room
    return ReplaceMessageBox(kSentOut);
  }
  // Anything but closing leaves the slot empty, so opening a slot and kicking another player end
  // in the same state.
  Players.at(answer->slot)->slotstate =
      operation == OPERATION::OPERATION_CLOSE ? SLOT_STATE::STATE_CLOSE : SLOT_STATE::STATE_EMPTY;
  if (usersn != 0) {  // removes the player's avatar and seat; the room is no longer full
    // Seats hold slot numbers, so the seat must be freed or the next player in this slot would
    // appear on it. With slot 3 leaving, {0, 3} becomes {0, KTV_POS_EMPTY}.
    std::ranges::replace(RoomInfo->ktvpos, answer->slot, KTV_POS_EMPTY);
    ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_LeaveRoom, {usersn});
    UpdateRoles();
  }
  Refresh();
  CheckCountdown();
}

void Room::KickOutRoomRes(const Bytes& ms) {
  SCRIPTED(Room, KickOutRoomRes, ms);
  // Ladder texts are numbered from kLadderReasons by the notice's flag: flag 3 shows 4203, while
  // flag 0 falls back to kPutOut.
  constexpr int kLadderReasons = 4200, kPutOut = 463, kAnchorHasLeft = 842000;
  auto notice = Message::Read<CS_PacketKickOutRoomRes>(ms);
  kickOutName = notice->nick;
  LogInfo("Room KickOutRoomRes:" + kickOutName);
  if (IsSelf(SlotID(notice->slot))) {
    const bool isGarden = Is(ROOMKIND::ROOMKIND_WEDDING) || Is(ROOMKIND::ROOMKIND_VIP_WEDDING);
    isPutOut = !isGarden || !notice->bySystem;  // shows a tip after a wedding: boxes would be closed
    // The order of the tests decides which reason is shown: the end of a wedding, then the
    // anchor's leaving, then a normal room closed by the system, and last the ladder reasons or
    // the general text.
    if (!isPutOut)
      TopUI::Instance().ShowTip(kWeddingIsOver);
    else if (anchorInfo && notice->bySystem)
      ReplaceMessageBox(kAnchorHasLeft);
    else if (Is(ROOMKIND::ROOMKIND_NORMAL) && notice->bySystem)
      ReplaceMessageBox("room_made_way_out");
    else
      ReplaceMessageBox(Is(ROOMKIND::ROOMKIND_LADDER) && notice->flag != 0 ? kLadderReasons + notice->flag
                                                                           : kPutOut);
  }
  // Sent for anyone's kick, not just the player's own.
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_KickOut, {notice->bySystem, notice->nick, notice->by});
}

// Master and teams

void Room::ChangeMasterRes(const Bytes& ms) {
  SCRIPTED(Room, ChangeMasterRes, ms);
  auto answer = Message::Read<CS_PacketChangeMasterRes>(ms);
  // A refusal changes nothing in the room, but the countdown is still checked.
  if (!Helper::CheckServerErrorCode(answer->res)) return CheckCountdown();
  Slot* master = OccupiedSlot(static_cast<std::size_t>(answer->slot));
  // Null stands for a bad slot number as well as for a slot without a player. IsSlot tells them
  // apart, and the log line here is for the second case.
  if (!master) {
    if (IsSlot(answer->slot, "ChangeMasterRes")) LogError("ChangeMasterRes is dropped: its slot is empty");
    return;
  }
  Args names;
  // Looks up the old master, so it must run before mastersn is overwritten below. If that player
  // has already left, `names` carries just the new master.
  if (Slot* former = SlotOf(RoomInfo->mastersn)) {
    // Should both be the same slot, the flags are cleared here and ismaster is set again below.
    former->ismaster = former->ready = false;
    names.Add(ChatName(former->baseinfo->usersn, former->baseinfo->nick, false));
  }
  names.Add(ChatName(master->baseinfo->usersn, master->baseinfo->nick, false));
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_ChangeMaster, names);

  RoomInfo->mastersn = master->baseinfo->usersn;
  RoomInfo->masternick = master->baseinfo->nick;
  master->ismaster = true;
  master->ready = false;
  if (IsSelf(RoomInfo->mastersn) && !Is(ROOMKIND::ROOMKIND_LADDER)) TopUI::Instance().ShowTip(kYouAreHost);
  if (Is(ROOMKIND::ROOMKIND_KTV)) {
    // Seat writes the new seat without clearing an old one. Without this line a master who came
    // from seat 2 would be on two seats at once.
    std::ranges::replace(RoomInfo->ktvpos, answer->slot, KTV_POS_EMPTY);
    Seat(answer->slot, EPOS::E_MASTER);
  }
  Refresh();
  CheckCountdown();
}

void Room::ChangeTeamRes(const Bytes& ms) {
  SCRIPTED(Room, ChangeTeamRes, ms);
  auto answer = Message::Read<CS_PacketChangeTeamRes>(ms);
  if (!IsSlot(answer->slot, "ChangeTeamRes")) return;
  // TEAM_SINGLE is the lowest valid team, and TEAM_MAX is one past the last.
  if (answer->team < TEAMIDX::TEAM_SINGLE || answer->team >= TEAMIDX::TEAM_MAX)
    return LogError(Format("ChangeTeamRes is dropped: there is no team {0}", static_cast<int>(answer->team)));
  Players[answer->slot]->teamidx = answer->team;
  UpdateRoles();
  CheckCountdown();
}

// Dancers and audience

bool Room::MoveSlot(int from, int to, const char* message) {
  // Both numbers are checked before anything is written, so a failed move leaves Players as it
  // was.
  if (!IsSlot(from, message) || !IsSlot(to, message)) return false;
  // The old place gets a fresh Slot, so no entry becomes null. The same Slot object goes to the
  // new place, replacing what was there. If both numbers are equal, the second write puts the
  // object back and nothing is lost.
  auto moved = std::exchange(Players[from], std::make_shared<Slot>());
  Players[to] = moved;
  return true;
}

void Room::EnterUserSlotRes(const Bytes& ms) {
  SCRIPTED(Room, EnterUserSlotRes, ms);
  auto answer = Message::Read<CS_PacketEnterUserSlotRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  if (!MoveSlot(answer->oldslot, answer->newslot, "EnterUserSlotRes")) return;
  // Asked after the move, when the new slot already holds the player.
  if (IsSelf(SlotID(answer->newslot))) ResetCamera();
  UpdateRoles();
  Refresh();
}

void Room::EnterAudienceSlotRes(const Bytes& ms) {
  SCRIPTED(Room, EnterAudienceSlotRes, ms);
  auto answer = Message::Read<CS_PacketEnterAudienceSlotRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  if (!MoveSlot(answer->oldslot, answer->newslot, "EnterAudienceSlotRes")) return;
  auto moved = Players[answer->newslot];
  // Someone in the audience can be neither ready nor master, so both flags go before the roles are
  // updated and listeners receive the slot.
  moved->ready = moved->ismaster = false;
  UpdateRoles();
  if (IsSelf(SlotID(answer->newslot))) ResetCamera();
  Refresh();
  ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_Audience, {moved});
  CheckCountdown();
}
