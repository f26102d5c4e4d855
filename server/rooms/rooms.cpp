// Opens and closes rooms, and seats players.
#include "server/rooms/rooms.hpp"

#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "server/core/damaged_record.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/lobby.hpp"
#include "server/rooms/room_clock.hpp"
#include "server/rooms/rounds.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kLastNumber = 999;  // the lobby shows three digits
constexpr int kFighters = 2;      // in a duel

// Keeps the rooms alive. Delayed jobs hold only weak pointers, so erasing a room here lets it go.
struct Registry {
  std::map<int, std::shared_ptr<Room>> rooms;
};
auto& RoomsByNumber(GameServer& server) { return server.notes.Of<Registry>().rooms; }

// The lobby counts the dancers of a dance room, and everybody in the others.
void CountPlayers(Room& room) {
  auto& info = room.info;
  info.maxuser = info.curmaleuser = info.curfemaleuser = 0;
  int counted =
      info.roomkind == ROOMKIND::ROOMKIND_NORMAL ? kDancerSlots : static_cast<int>(room.slots.size());
  for (int slot = 0; slot < counted; ++slot) {
    // Closed slots do not add to the capacity, while empty ones do.
    if (room.slots[slot]->slotstate != SLOT_STATE::STATE_CLOSE) ++info.maxuser;
    if (!room.PlayerIn(slot)) continue;
    ++(room.slots[slot]->baseinfo->gender == GENDER::GENDER_MALE ? info.curmaleuser : info.curfemaleuser);
  }
}

void SetMaster(Room& room, int slot) {
  // The former master has to report ready again, because AllAreReady excuses only the current one.
  for (auto& each : room.slots)
    if (each->ismaster) each->ismaster = each->ready = false;
  room.slots[slot]->ismaster = true;
  room.slots[slot]->ready = false;
  room.info.mastersn = room.PlayerIn(slot);
  if (room.info.ktvpos.empty()) return;
  // The first singers' seat belongs to the master. Any seat the new master already held is freed
  // first, or the slot would be listed twice: with slot 2 as master, seats 0, 2 become 2, free.
  std::ranges::replace(room.info.ktvpos, slot, kFreeSingersSeat);
  room.info.ktvpos[0] = slot;
}

// Replaces a master who no longer dances: by a connected dancer, players before inhabitants; else by a
// disconnected one; else by a watcher, who moves up.
void EnsureMaster(Room& room) {
  // Does nothing while the master still dances, or in rooms whose kind does not go on without
  // their master.
  if (room.IsDancer(room.info.mastersn) || !RoomKind::Of(room).outlivesMaster(room)) return;
  auto dancers = room.DancerSlots();
  // Ranks connected players 2, inhabitants 1 and disconnected dancers 0. The sort is stable, so
  // the lowest slot wins among equals.
  std::ranges::stable_sort(dancers, std::greater(), [&](int slot) {
    Session* player = room.sessions[slot];
    return player ? 2 - int{player->isInhabitant} : 0;
  });
  if (!dancers.empty()) return Rooms::MakeMaster(room, dancers.front());
  if (RoomKind::Of(room).isArranged) return;
  // The search has no upper bound, so somebody must be in the room; Unseat returns before calling
  // EnsureMaster if the room is empty. Move calls EnsureMaster again, which then finds the new
  // dancer and makes them master.
  int watcher = 0;
  while (!room.PlayerIn(watcher)) ++watcher;
  Rooms::Move(room, watcher, *room.FreeSeat());
}

// Looks at the records, not the sessions, so a disconnected player still keeps the room open.
bool IsEmpty(const Room& room) {
  return std::ranges::none_of(room.slots, [](auto& each) { return each->baseinfo != nullptr; });
}

// Listeners and the lobby still need the room, so it is erased last. Nothing may use `room` after
// that.
void CloseRoom(Room& room) {
  RoomListener::CallGuarded("who hears of a room's end", &RoomHooks::closes, room);
  Lobby::TellClosed(room);
  RoomsByNumber(room.server).erase(int{room.Number()});
}

}  // namespace

// The room must still be registered: `at` throws for a number that is not. The job gets a weak
// pointer and does not keep the room open.
void Room::After(double seconds, std::function<void(Room&)> job) {
  RunLater(server, seconds, {RoomsByNumber(server).at(Number()), std::move(job)});
}

void Room::Every(double (*pause)(Room&), void (*run)(Room&)) {
  constexpr double kShortest = 1;  // the operator may have set 0
  After(std::max(pause(*this), kShortest), [pause, run](Room& room) {
    // Queues the run as a job of its own, so its failure cannot stop the next round of waiting.
    // The pause is asked for anew each time and counts from here, not from the end of the run.
    room.After(0, run);
    room.Every(pause, run);
  });
}

Room* Rooms::Find(GameServer& server, int number) {
  auto found = RoomsByNumber(server).find(number);
  return found == RoomsByNumber(server).end() ? nullptr : found->second.get();
}

Room* Rooms::Of(Session& player) { return Find(player.server, player.room); }

Room* Rooms::FindByPlayer(GameServer& server, int usersn) {
  for (auto& [number, room] : RoomsByNumber(server))
    if (room->SlotOf(usersn) >= 0) return room.get();
  return nullptr;
}

std::vector<Room*> Rooms::All(GameServer& server) {
  std::vector<Room*> all;
  for (auto& [number, room] : RoomsByNumber(server)) all.push_back(room.get());
  return all;
}

// Fills `sessions` and `slots` to the same length, as both are indexed by slot. With `big`, the
// size replaces the one set by the room's kind.
Room& Rooms::Open(GameServer& server, Place place, const PacketRoomInfo& settings, bool big) {
  // Fewer than 999 rooms means that some number is free, so the search below ends. It wraps
  // around: after 999 comes 999 % 999 + 1 = 1.
  Require(std::ssize(RoomsByNumber(server)) < kLastNumber, kServerFull);
  int number = std::max(settings.roomno, 1);  // or the next free number
  while (Find(server, number)) number = number % kLastNumber + 1;
  Room& room = *(RoomsByNumber(server)[number] = std::make_shared<Room>(server, place));
  room.info = settings;
  room.info.roomno = number;
  auto& rules = RoomKind::Of(room);
  room.sessions.resize(big ? kBigRoom : rules.slots);
  for (int slot = 0; slot < std::ssize(room.sessions); ++slot) {
    room.slots.push_back(std::make_shared<PacketSlotUserInfo>());
    if (rules.isDuel && slot >= kFighters) room.slots.back()->slotstate = SLOT_STATE::STATE_CLOSE;
  }
  room.info.ktvpos.assign(rules.singersSeats, kFreeSingersSeat);
  return room;
}

void Rooms::Seat(Room& room, Session& player, int slot) {
  auto record = std::make_shared<PacketSlotUserInfo>();
  // Made before the player leaves the old room, so a failure here leaves them where they were.
  DescribePlayer(room.server, player.usersn, *record);
  if (Room* before = FindByPlayer(room.server, player.usersn)) Unseat(*before, before->SlotOf(player.usersn));
  Square::Leave(player);
  // Asked before the player takes the slot. The settings may already name them in `mastersn`;
  // asked later, they would pass for a seated master and SetMaster would be skipped.
  const bool needsMaster = !room.IsDancer(room.info.mastersn);
  room.slots[slot] = record;
  room.sessions[slot] = &player;
  player.room = room.Number();
  // TeamFor reads the record through the slot, so this must follow the seating. Watchers get no
  // team here.
  if (slot < room.SeatCount()) record->teamidx = room.TeamFor(slot);
  if (needsMaster && slot < room.SeatCount()) SetMaster(room, slot);
  RoomListener::Call(&RoomHooks::entered, room, player);
  room.Tell<CS_PacketEnterRoomNoticeRes>(
      [&](auto& push) {
        push.slotidx = slot;
        push.userinfo = record;
      },
      &player);
  Lobby::TellLocation(room.server, room.place, player.usersn, room.Number());
  UpdateLobby(room);
}

// While `isEntered` is set, Unseat leaves an empty room open. If `enter` fails, the room is closed
// here when empty, and the exception goes on to the handler.
void Rooms::KeepOpenWhile(Room& room, const std::function<void()>& enter) {
  room.isEntered = true;
  try {
    enter();
  } catch (...) {
    room.isEntered = false;
    if (IsEmpty(room)) CloseRoom(room);
    throw;
  }
  room.isEntered = false;
}

// The order decides who hears what. A kick is announced while the player still has a session here,
// so they get it too; an ordinary leave is announced after the session is cleared, so only the
// others do.
void Rooms::Unseat(Room& room, int slot, Parting parting) {
  int usersn = room.PlayerIn(slot);
  if (parting == Parting::Kicked) {
    // Withdraws the invitation, or the kicked player could come back without the password.
    room.invited.erase(usersn);
    room.notes.Of<Lobby::OpenInvitations>().until.erase(usersn);
    room.Tell<CS_PacketOperateSlotRes>([&](auto& push) {
      push.slot = slot;
      push.operate = static_cast<int>(OPERATION::OPERATION_KICK_USER);
    });
  }
  // Holds on to the old record, whose nick the leave message still needs.
  auto record = std::exchange(room.slots[slot], std::make_shared<PacketSlotUserInfo>());
  if (Session* player = std::exchange(room.sessions[slot], nullptr)) player->room = 0;
  std::ranges::replace(room.info.ktvpos, slot, kFreeSingersSeat);
  if (parting == Parting::OnPlayerLeaving)
    room.Tell<CS_PacketRoomLeaveNoticeRes>([&](auto& push) {
      push.slot = slot;
      push.nick = record->baseinfo->nick;
    });
  Lobby::TellLocation(room.server, room.place, usersn, 0);
  RoomListener::CallGuarded("who hears that somebody has left a room", &RoomHooks::left, room, usersn);
  if (IsEmpty(room)) {
    if (!room.isEntered) CloseRoom(room);
    return;
  }
  // The player must be out of the round before the rest goes on, since the round looks up the slot
  // of each of its dancers. This may also begin or end the round for those who remain.
  Rounds::RemoveDancer(room, usersn);
  EnsureMaster(room);
  UpdateLobby(room);
}

void Rooms::Kick(Room& room, int slot, int reason) {
  room.Tell<CS_PacketKickOutRoomRes>([&](auto& push) {
    push.nick = room.slots[slot]->baseinfo->nick;
    push.slot = slot;
    push.bySystem = true;
    push.flag = reason;
  });
  // Sent before Unseat, which clears the session. Unseat then reports an ordinary leave to the
  // others.
  if (Session* player = room.sessions[slot]) player->Send<CS_PacketRoomLeaveRes>();
  Unseat(room, slot);
}

// Swaps the two slots whole, so `to` should be free. Listeners hear of the move while the player
// is still in the old slot, and the new team is chosen after the swap because TeamFor reads the
// new one.
void Rooms::Move(Room& room, int from, int to, bool hasMadeWay) {
  const int usersn = room.PlayerIn(from);
  RoomListener::Call(&RoomHooks::moves, room, usersn);
  std::swap(room.slots[from], room.slots[to]);
  std::swap(room.sessions[from], room.sessions[to]);
  room.slots[to]->ready = false;
  auto fill = [&](auto& push) {
    push.oldslot = from;
    push.newslot = to;
  };
  if (to < room.SeatCount()) {
    room.Tell<CS_PacketEnterUserSlotRes>(fill);
    SetTeam(room, to, room.TeamFor(to));
  } else {
    room.Tell<CS_PacketEnterAudienceSlotRes>([&](auto& push) {
      fill(push);
      push.hasMadeWay = hasMadeWay;
    });
    SetTeam(room, to, TEAMIDX::TEAM_SINGLE);
  }
  EnsureMaster(room);
  UpdateLobby(room);
}

void Rooms::SetTeam(Room& room, int slot, TEAMIDX team) {
  room.slots[slot]->teamidx = team;
  room.Tell<CS_PacketChangeTeamRes>([&](auto& push) {
    push.slot = slot;
    push.team = team;
  });
}

void Rooms::MakeMaster(Room& room, int slot) {
  Lobby::ChangeVisibility(room, [&] { SetMaster(room, slot); });
  room.Tell<CS_PacketChangeMasterRes>([&](auto& push) { push.slot = slot; });
}

void Rooms::SetPassword(Room& room, const std::string& password) {
  room.password = password;
  // The password is now set on purpose, so the end of the next round must not unlock the room.
  room.isFirstShow = false;
  room.info.passwdstr = password.empty() ? "" : kLocked;
}

void Rooms::UpdateLobby(Room& room) {
  CountPlayers(room);
  Lobby::TellChanged(room);
}

// Works on a copy, so the fresh nick does not change the room. If the master's record is damaged,
// the nick stored in the room is used.
std::shared_ptr<PacketRoomInfo> Rooms::Info(const Room& room) {
  auto info = std::make_shared<PacketRoomInfo>(room.info);
  SkipIfDamaged(room.server, [&] {
    if (Players::Exists(room.server, info->mastersn))
      info->masternick = Players::Base(room.server, info->mastersn).nick;  // the nick may have changed
  });
  return info;
}

// Features may edit slots, so the slot is filled from a copy of the player's record. Team,
// readiness and master mark are left as they are.
void Rooms::DescribePlayer(GameServer& server, int usersn, PacketSlotUserInfo& slot) {
  auto player = Message::Copy(*Players::Info(server, usersn));
  slot.slotstate = SLOT_STATE::STATE_EXIST;
  slot.baseinfo = player->baseinfo;
  slot.iteminfo = player->iteminfo;
  slot.guildinfo = player->guildinfo;
}

}  // namespace Server
