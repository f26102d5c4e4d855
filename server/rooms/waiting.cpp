// A room between rounds: the master's settings, seats, teams and readiness.
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "server/core/results.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/idlers.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/lobby.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kSlowest = 1, kFastest = 10;

// Refuses all but the master and hosts. Allows changes during a karaoke song, to kick players who join then.
void RequireHost(Room& room, Session& player) {
  // Whoever has just lost the room hears that first, whatever state the room is in. The isHost
  // rule of the room's kind lets players other than the master pass.
  auto& rules = RoomKind::Of(room);
  const bool isHis = room.info.mastersn == player.usersn || rules.isHost(room, player.usersn);
  Require(isHis, kNoLongerHost);
  Require(room.IsOpen(), ERROR_ROOMENTER_NOT_STATE);
  Require(rules.isRuled, ERROR_OPERATE_FAILED);
}

// Adds only a check of the room's state. Hosts who pass RequireHost pass here too, but just while
// the room is waiting, not during a song.
void RequireMaster(Room& room, Session& player) {
  RequireHost(room, player);
  Require(room.IsWaiting(), ERROR_ROOMENTER_NOT_STATE);
}

void RequireNoDuel(Room& room, ret_error_code otherwise = ERROR_OPERATE_FAILED) {
  Require(!RoomKind::Of(room).isDuel, otherwise);
}

void ChooseSong(Room& room, Session& player, const CS_PacketChangeMusicReq& request) {
  RequireMaster(room, player);
  // A request for a random song may name one that does not exist in this mode. The room then keeps
  // its current song, but still takes over the difficulty, speed and random flag.
  const bool exists = Choices::Song(room.server, request.musicid, room.Mode());
  Require(exists || request.isrand, ERROR_OPERATE_FAILED);
  if (exists) Choices::ChooseSong(room, request.musicid);
  // Values out of range are moved to the nearest limit instead of being refused: a speed of 0
  // becomes 1, and 14 becomes 10.
  room.info.diff = std::clamp(request.diff, Choices::kEasy, Choices::kHard);
  room.info.speed = std::clamp(request.speed, kSlowest, kFastest);
  room.info.randmusic = request.isrand;
  Choices::TellSong(room);
  Rooms::UpdateLobby(room);
}

void ChooseStage(Room& room, Session& player, const CS_PacketChangeStageReq& request) {
  RequireMaster(room, player);
  const bool may = Choices::MayUseStage(player, room.info.roomkind, request.stageid);
  Require((may || request.isrand) && RoomKind::Of(room).hasRounds, ERROR_OPERATE_FAILED);
  // With a random request, a stage that the player may not use leaves the old one in place. That
  // is why the push below reads the stage from the room, not from the request.
  if (may) room.info.stageid = request.stageid;
  room.info.randstage = request.isrand;
  room.Tell<CS_PacketChangeStageRes>([&](auto& push) {
    push.stageid = room.info.stageid;
    push.isrand = request.isrand;
  });
}

void DealTeams(Room& room) {
  // Clears all teams before the second loop deals any, so that TeamFor does not find teams left
  // over from the former mode.
  for (int slot : room.DancerSlots()) room.slots[slot]->teamidx = TEAMIDX::TEAM_SINGLE;
  for (int slot : room.DancerSlots()) Rooms::SetTeam(room, slot, room.TeamFor(slot));
}

void ChooseMode(Room& room, Session& player, const CS_PacketChangeGamemodeReq& request) {
  RequireMaster(room, player);
  // Both the current and the requested mode must be dance modes, so this request can neither turn
  // a dance room into another sort of room nor the reverse.
  Require(RoomKind::Of(room).hasRounds && Choices::IsDanceMode(room.info.gamemode) &&
              Choices::IsDanceMode(request.gamemode),
          ERROR_OPERATE_FAILED);
  // Modes are numbered in families of kModesInFamily, and the quotient is the team mode: numbers
  // from 0 to kModesInFamily - 1 give 0, the next family gives 1. A duel accepts only the family
  // without teams.
  if (static_cast<int>(request.gamemode) / kModesInFamily != kNoTeams) RequireNoDuel(room);
  room.info.gamemode = request.gamemode;
  room.info.randmode = request.randgamemode;
  room.Tell<CS_PacketChangeGamemodeRes>([&](auto& push) {
    push.gamemode = static_cast<int>(request.gamemode);
    push.randgamemode = request.randgamemode;
  });
  int teams = static_cast<int>(request.gamemode) / kModesInFamily;
  // Stores the new team mode and compares it with the old one in one step. A change within a
  // family keeps the teams that dancers have chosen.
  if (std::exchange(room.info.teammode, teams) != teams) DealTeams(room);
  // Has to follow the change of gamemode, because songs are looked up by the room's mode.
  Choices::ReplaceLostSong(room);
  Rooms::UpdateLobby(room);
}

void Rename(Room& room, Session& player, const CS_PacketRoomModifyReq& request) {
  RequireMaster(room, player);
  Require((request.samename || Choices::IsValidRoomName(request.name)) &&
              Choices::IsValidRoomPassword(request.passwd),
          kTextNotAllowed);
  if (!request.samename) room.info.roomname = request.name;
  // kLocked means "unchanged", even in an open room: another host may just have unlocked it.
  if (request.passwd != kLocked && request.passwd != room.password) {
    Rooms::SetPassword(room, request.passwd);
    // Invitations end when a new password is set, but stay when the password is removed. The test
    // reads room.password, so it must come after SetPassword.
    if (!room.password.empty()) room.invited.clear();
  }
  room.Tell<CS_PacketRoomModifyRes>([&](auto& push) {
    push.name = room.info.roomname;
    push.passwd = room.info.passwdstr;
    push.usersn = player.usersn;
  });
  Rooms::UpdateLobby(room);
}

// Returns the player in the slot, or 0 if that is not the one whom the client saw there.
int PlayerSeenIn(Room& room, const auto& request) {
  // Guards against a seat changing hands while the request travels. If a host wants to kick player
  // 7 from a slot that player 9 has since taken, the result is 0 and 9 stays. A request without a
  // usersn accepts whoever is there.
  const int usersn = room.PlayerIn(request.slot);
  return !request.usersn || request.usersn == usersn ? usersn : 0;
}

void OperateSlot(Room& room, Session& player, const CS_PacketOperateSlotReq& request) {
  using enum OPERATION;
  RequireHost(room, player);
  RequireNoDuel(room);
  const auto operation = static_cast<OPERATION>(request.operate);
  if (operation == OPERATION_KICK_USER) {
    const int usersn = PlayerSeenIn(room, request);
    Require(usersn, kTheyHaveLeft);
    // Hosts can remove neither themselves nor each other.
    Require(usersn != player.usersn && !RoomKind::Of(room).isHost(room, usersn), ERROR_OPERATE_FAILED);
    // May be null, as a slot can hold a player without a session. Then there is nobody to note the
    // kick for, and nobody to leave out of the push.
    Session* guest = room.sessions[request.slot];
    if (guest) guest->notes.Of<Lobby::HostsWhoKicked>().hosts.insert(player.usersn);
    // Goes out before Unseat, while the slot still holds the nick of the kicked player.
    room.Tell<CS_PacketKickOutRoomRes>(
        [&](auto& push) {
          push.nick = room.slots[request.slot]->baseinfo->nick;
          push.slot = request.slot;
          push.by = player.usersn;
        },
        guest);  // Unseat notifies the kicked player
    return Rooms::Unseat(room, request.slot, Rooms::Parting::Kicked);
  }
  Require(!room.PlayerIn(request.slot), ERROR_HOUSE_POS_FULL);
  Require(request.slot >= 0 && request.slot < std::ssize(room.slots) && !RoomKind::Of(room).isArranged,
          ERROR_OPERATE_FAILED);
  // The operation is a plain number from the client. Without this check, the choice below would
  // treat any unknown value as a request to close the slot.
  Require(operation == OPERATION_OPEN || operation == OPERATION_CLOSE, ERROR_OPERATE_FAILED);
  room.slots[request.slot]->slotstate =
      operation == OPERATION_OPEN ? SLOT_STATE::STATE_EMPTY : SLOT_STATE::STATE_CLOSE;
  room.Tell<CS_PacketOperateSlotRes>([&](auto& push) {
    push.slot = request.slot;
    push.operate = request.operate;
  });
  Rooms::UpdateLobby(room);
}

void HandOverRoom(Room& room, Session& player, const CS_PacketChangeMasterReq& request) {
  RequireHost(room, player);
  RequireNoDuel(room, ERROR_CHANGE_MASTER_FAILED);
  const int usersn = PlayerSeenIn(room, request);
  Require(usersn, kTheyHaveLeft);
  // The new master must be a dancer other than the sender, and the room's kind must allow the room
  // to go on without its present master.
  Require(room.IsDancer(usersn) && usersn != player.usersn && RoomKind::Of(room).outlivesMaster(room),
          ERROR_CHANGE_MASTER_FAILED);
  Rooms::MakeMaster(room, request.slot);
  Rooms::UpdateLobby(room);
}

void JoinDancers(Room& room, Session& player, const CS_PacketEnterUserSlotReq&) {
  Require(!room.IsDancer(player.usersn), ERROR_ENTER_USERSLOT_ALREADY);
  Require(room.IsWaiting(), ERROR_ROOMENTER_NOT_STATE);
  // Listeners run before the checks for couples and free seats, so those checks see the room as
  // the listeners leave it.
  RoomListener::Call(&RoomHooks::wantsSeat, room, player);
  Require(room.MayDance(player.usersn), kCouplesAreFull);
  Require(room.FreeSeat().has_value(), ERROR_ENTER_USERSLOT_FULL);
  Rooms::Move(room, room.SlotOf(player.usersn), *room.FreeSeat());
}

void JoinWatchers(Room& room, Session& player, const CS_PacketEnterAudienceSlotReq&) {
  Require(room.IsDancer(player.usersn), ERROR_ENTER_AUDIENCESLOT_ALREADY);
  Require(room.IsWaiting(), ERROR_ROOMENTER_NOT_STATE);
  // At least one dancer has to remain: with two dancers one may go and watch, but a single one may
  // not.
  Require(room.DancerSlots().size() > 1, ERROR_ENTER_AUDIENCESLOT_ONLYONE);
  Require(room.FreeWatcherSlot().has_value(), ERROR_ENTER_AUDIENCESLOT_FULL);
  Rooms::Move(room, room.SlotOf(player.usersn), *room.FreeWatcherSlot());
}

void ChangeTeam(Room& room, Session& player, const CS_PacketChangeTeamReq& request) {
  Require(room.IsWaiting(), ERROR_ROOMENTER_NOT_STATE);
  Require(room.IsDancer(player.usersn), kDoesNotDance);
  Require(room.info.teammode == kTeams || room.info.teammode == kCouples, ERROR_OPERATE_FAILED);
  Require(request.team == TEAMIDX::TEAM_RED || request.team == TEAMIDX::TEAM_BLUE, ERROR_OPERATE_FAILED);
  const int slot = room.SlotOf(player.usersn);
  // Comes before the swap below, so that the old team already has a gap when TeamFor looks for a
  // place for the other dancer. In kTeams nobody else moves, so teams may become uneven.
  Rooms::SetTeam(room, slot, request.team);
  if (room.info.teammode == kTeams) return Idlers::NoteTeamChange(room, player.usersn);
  for (int other : room.DancerSlots())  // in couples, swaps with the dancer of the same gender
    if (other != slot && room.slots[other]->teamidx == request.team &&
        room.slots[other]->baseinfo->gender == room.slots[slot]->baseinfo->gender)
      Rooms::SetTeam(room, other, room.TeamFor(other));
}

// Also serves watchers: for them, being ready means taking a seat first, under all the conditions
// of JoinDancers. A watcher who withdraws readiness is ignored without an answer.
void SetReady(Room& room, Session& player, const CS_PacketRoomReadyReq& request) {
  Require(room.IsWaiting(), ERROR_ROOMENTER_NOT_STATE);
  if (!room.IsDancer(player.usersn)) {  // moved to the watchers just before the request came
    if (!request.ready) return;
    JoinDancers(room, player, {});
  }
  // Looked up only now, because joining the dancers moves the player to another slot.
  const int slot = room.SlotOf(player.usersn);
  // The master does not count as ready, even on request. The push therefore sends the stored
  // value, which can differ from the requested one.
  room.slots[slot]->ready = request.ready && !room.slots[slot]->ismaster;
  room.Tell<CS_PacketRoomReadyRes>([&](auto& push) {
    push.slot = slot;
    push.ready = room.slots[slot]->ready;
  });
}

// Passes a host's signal on to the whole room as an empty message, and changes nothing in the room
// itself.
template <class Push, class Request>
void Forward(Room& room, Session& player, const Request&) {
  RequireMaster(room, player);
  room.Tell<Push>();
}

// For requests whose own answers have no field for a refusal.
using RefusalReply = CS_PacketOperateSlotRes;

const Handlers kWaiting{
    InRoom<RefusalReply>(ChooseSong),
    InRoom<RefusalReply>(ChooseStage),
    InRoom<RefusalReply>(ChooseMode),
    InRoom<RefusalReply>(Rename),
    InRoom<CS_PacketOperateSlotRes>(OperateSlot),
    InRoom<CS_PacketChangeMasterRes>(HandOverRoom),
    InRoom<CS_PacketEnterUserSlotRes>(JoinDancers),
    InRoom<CS_PacketEnterAudienceSlotRes>(JoinWatchers),
    InRoom<RefusalReply>(ChangeTeam),
    InRoom<CS_PacketRoomReadyRes>(SetReady),
    InRoom<CS_PacketRoomDonotStartRes>(Forward<CS_PacketRoomDonotStartRes, CS_PacketRoomDonotStartReq>),
    InRoom<CS_PacketRoomMasterCloseRes>(Forward<CS_PacketRoomMasterCloseRes, CS_PacketRoomMasterCloseReq>),
};

}  // namespace

}  // namespace Server
