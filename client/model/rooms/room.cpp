/*
 * Holds the single current room and answers questions about the players in its slots. Lookups pass
 * through OccupiedSlot, which turns a bad index, a missing record or a slot without a player into
 * null, so its callers read baseinfo without further tests. IDSlot maps a player id to a slot
 * number, and SelfSlot, SlotOf and the lookups by player build on it. SetCurrentRoom swaps the
 * room, and handlers call IsSlot or IsSeat on numbers from the server before indexing with them.
 */
#include "client/model/rooms/room.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/player/role_manager.hpp"
#include "engine/base/release_later.hpp"

RECORD(Room);
FIELDS(Room, RoomInfo, Players, Singers, Songs, TumblerRandSeed, TumblersUsnLst, _udpServerIp, _udpServerPort,
       _udpTryTimes, iswedding, enterRoomFinish, gameHasStart, anchorInfo, anchorSingTimes, anchorSongList,
       anchorPhoto_url, anchorPhoto_md5, serverMsgGameEnd, passengerInviteRejectTime, passengerKickTime,
       changeready, isWaiting, lastNotStartTime, downloadSong, waitPresentRes, currentqiuqianspeed,
       nextqiuqianspeed, SwingStartTime, _isEnterRoom, sIsLeave, sLastRoomOwner, iswaitingenterposres,
       TaskLeaveCallback, sLastRoomKind, kickOutName, anchorsn, Replay, randSeed, randNotes, isPutOut);
FIELDS(Room, KTV_POS_EMPTY, KTV_POS_CLOSE);
METHODS(Room, CurrentRoom, SetCurrentRoom, IsSlot, IsSeat, ChatName);
MAY_BE_NONE(Room, SetCurrentRoom, 1);

using Qm::ROOMKIND;

Room::Room() { Init(); }
// Unlike the default constructor, this one does not run Init, so a replay's room adds no
// listeners.
Room::Room(std::shared_ptr<Qm::PacketRoomInfo> info, std::vector<std::shared_ptr<Slot>> players)
    : RoomInfo(std::move(info)), Players(std::move(players)) {}
Room::~Room() {
  // The body of a destructor runs before the members are destroyed, so the link is closed while
  // the fields it uses still exist.
  reflect::RunWithoutScripts("the end of a room", [this] { CloseVoiceLink(); });
}

void Room::SetCurrentRoom(std::shared_ptr<Room> room) {
  // Releas runs while `current` still points to the old room, so code it calls can still find the
  // room through CurrentRoom.
  if (!room && current) RunGuarded("leaving a room", [] { current->Releas(); });
  // This has to precede the assignment, after which `current` names the new room. The old room may
  // be the object whose method is running, as when AppReset calls this function.
  ReleaseLater(current);
  current = std::move(room);
  // The flag is static and would otherwise carry over from the old room into the next one.
  iswaitingenterposres = false;
}

// The scripts add and remove the room's listeners.
void Room::Init() { SCRIPTED(Room, Init); }
void Room::Releas() { SCRIPTED(Room, Releas); }
void Room::OnReconnect(Args pars) { SCRIPTED(Room, OnReconnect, pars); }
void Room::EnterRoomSceneFinish() { SCRIPTED(Room, EnterRoomSceneFinish); }
void Room::ReturnToSquare(MethodCallback1 arrived) { SCRIPTED_STATIC(Room, ReturnToSquare, arrived); }
void Room::LeaveRoomeSceneFinish() { SCRIPTED_STATIC(Room, LeaveRoomeSceneFinish); }

void Room::AppReset(Args pars) {
  SCRIPTED(Room, AppReset, pars);
  // This gives up the room's hold on itself through `current`, so add no use of members after it.
  SetCurrentRoom(nullptr);
}

void Room::Refresh() { ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_Refresh, {}); }

// Checks of slots and seats named by the server

bool Room::IsSlot(int slot, std::string message) const {
  // The test for a negative number must come before the cast, which would turn -1 into a huge
  // index. Only the record's presence is checked: the slot may still be empty or closed, with no
  // baseinfo.
  if (slot >= 0 && slot < std::ssize(Players) && Players[static_cast<std::size_t>(slot)]) return true;
  // Changes before the first slot list are ignored: the list includes them.
  if (!Players.empty()) LogError(Format("{0} is dropped: there is no slot {1}", message, slot));
  return false;
}

bool Room::IsSeat(int seat, std::string message) const {
  if (RoomInfo && seat >= 0 && seat < std::ssize(RoomInfo->ktvpos)) return true;
  LogError(Format("{0} is dropped: there is no seat {1}", message, seat));
  return false;
}

// Slots

Maybe<Room::Slot> Room::OccupiedSlot(std::size_t slot) const {
  if (slot >= Players.size() || !Players[slot]) return nullptr;
  Slot* found = Players[slot].get();
  // A record can exist for a slot that nobody occupies, so both the state and baseinfo are tested.
  // The result points into Players and is valid only as long as the record is held there.
  return found->slotstate == Qm::SLOT_STATE::STATE_EXIST && found->baseinfo ? found : nullptr;
}

Maybe<Room::Slot> Room::Dancer(int id) const {
  // The loop may run past a list shorter than four, since OccupiedSlot returns null there.
  for (std::size_t i = 0; i < kDancers; ++i)
    if (Slot* slot = OccupiedSlot(i); slot && slot->baseinfo->usersn == id) return slot;
  return nullptr;
}

Maybe<Room::Slot> Room::SlotOf(int id) {
  int slot = IDSlot(id);
  return slot < 0 ? nullptr : OccupiedSlot(static_cast<std::size_t>(slot));
}

bool Room::PlayerInSofa(int id) {
  SCRIPTED(Room, PlayerInSofa, id);
  int slot = IDSlot(id);
  // The limit depends on the kind of room: a player in slot 7 counts in a social room (7 < 20) but
  // not in others (7 >= 4). The first test rejects the -1 of an absent player.
  return slot >= 0 && slot < (Is(ROOMKIND::ROOMKIND_SNS) ? kAvatars : kDancers);
}

bool Room::PlayerReady(int id) {
  SCRIPTED(Room, PlayerReady, id);
  Slot* slot = Dancer(id);
  // This reads the plain flag, so a master who has not set it is not ready here, although
  // AllPlayerReady lets the master pass.
  return slot && slot->ready;
}

int Room::PlayerTeam(int id) {
  SCRIPTED(Room, PlayerTeam, id);
  Slot* slot = Dancer(id);
  return slot ? static_cast<int>(slot->teamidx) : 0;
}

bool Room::AllPlayerReady() {
  SCRIPTED(Room, AllPlayerReady);
  // Empty slots are skipped and the master needs no flag, so a master alone in the room passes.
  for (std::size_t i = 0; i < kDancers; ++i)
    if (Slot* slot = OccupiedSlot(i); slot && !slot->ready && !slot->ismaster) return false;
  return true;
}

bool Room::AllPlayerExistAndReady() {
  SCRIPTED(Room, AllPlayerExistAndReady);
  if (Players.size() < kDancers) return true;
  // Here an empty slot fails: three ready dancers beside one empty slot give false, while
  // AllPlayerReady gives true for them.
  for (std::size_t i = 0; i < kDancers; ++i)
    if (Slot* slot = OccupiedSlot(i); !slot || (!slot->ready && !slot->ismaster)) return false;
  return true;
}

int Room::GetWatchPlayerCount() {
  SCRIPTED(Room, GetWatchPlayerCount);
  int count = 0;
  // The count is taken from `current`, not from this object, and is 0 without a current room. With
  // slots 0 to 6 occupied it is 3.
  if (current)
    for (std::size_t i = kDancers; i < current->Players.size(); ++i)
      count += current->OccupiedSlot(i) != nullptr;
  return count;
}

int Room::GetDancePlayerNum() {
  SCRIPTED(Room, GetDancePlayerNum);
  int count = 0;
  for (std::size_t i = 0; i < kDancers; ++i) count += OccupiedSlot(i) != nullptr;
  return count;
}

int Room::GetSNSPlayerNum() {
  SCRIPTED(Room, GetSNSPlayerNum);
  int count = 0;
  for (std::size_t i = 0; i < Players.size(); ++i) count += OccupiedSlot(i) != nullptr;
  return count;
}

int Room::SlotID(int slot) {
  SCRIPTED(Room, SlotID, slot);
  Slot* found = slot < 0 ? nullptr : OccupiedSlot(static_cast<std::size_t>(slot));
  return found ? found->baseinfo->usersn : 0;
}

int Room::IDSlot(int id) {
  SCRIPTED(Room, IDSlot, id);
  for (std::size_t i = 0; i < Players.size(); ++i)
    if (Slot* slot = OccupiedSlot(i); slot && slot->baseinfo->usersn == id) return static_cast<int>(i);
  return -1;
}

int Room::SelfSlot() {
  SCRIPTED(Room, SelfSlot);
  return IDSlot(RoleManager::Instance().UID());
}

Held<Room::Slot> Room::GetMyPlayer() {
  SCRIPTED(Room, GetMyPlayer);
  int slot = SelfSlot();
  return slot >= 0 && slot < std::ssize(Players) ? Players[static_cast<std::size_t>(slot)] : nullptr;
}

Held<Qm::PacketBaseInfo> Room::GetRoleData(int id) {
  SCRIPTED(Room, GetRoleData, id);
  Slot* slot = SlotOf(id);
  return slot ? slot->baseinfo : nullptr;
}

int Room::GetKtvIndex(int slot) {
  SCRIPTED(Room, GetKtvIndex, slot);
  if (!RoomInfo) return -1;
  auto& seats = RoomInfo->ktvpos;
  // ktvpos is indexed by seat and holds slot numbers, so this is a reverse search: with 9, 6, 2 in
  // it, slot 6 gives seat 1.
  auto found = std::find(seats.begin(), seats.end(), slot);
  return found == seats.end() ? -1 : static_cast<int>(found - seats.begin());
}

bool Room::IsPlayerFly(int usersn) {
  SCRIPTED(Room, IsPlayerFly, usersn);
  Slot* slot = SlotOf(usersn);
  return slot && slot->flystate == Qm::FLY_STATE::STATE_FLY;
}

bool Room::IsGaming() {
  SCRIPTED_STATIC(Room, IsGaming);
  // Without a current room, only a running replay counts as a game.
  if (!current) return Replay != nullptr;
  if (!current->RoomInfo) return false;
  ROOMKIND kind = current->RoomInfo->roomkind;
  // Wedding rooms go by the ceremony flag and ignore the state; for other kinds, every state
  // except waiting counts as playing.
  if (kind == ROOMKIND::ROOMKIND_WEDDING || kind == ROOMKIND::ROOMKIND_VIP_WEDDING) return current->iswedding;
  return current->RoomInfo->state != Qm::FIELD_STATE::FIELD_STATE_WAIT;
}
