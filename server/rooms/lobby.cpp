// The list of a channel's rooms, and where a player can be found.
#include "server/rooms/lobby.hpp"

#include <ranges>

#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/core/damaged_record.hpp"
#include "server/player/channels.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/regulars.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

// Holds bare pointers, so a session must be taken out when its player leaves, which kLobby
// arranges with LeaveLobby. Being a set, it takes repeated requests without doubling anyone.
struct LobbyState {
  std::set<Session*> all;
};
auto& PlayersInLobby(GameServer& server) { return server.notes.Of<LobbyState>().all; }

std::vector<Session*> LobbyPlayersAt(GameServer& server, Place place) {
  std::vector<Session*> there;
  std::ranges::copy_if(PlayersInLobby(server), std::back_inserter(there),
                       [&](Session* player) { return Place::Of(*player) == place; });
  return there;
}

std::vector<Session*> LobbyPlayersWhoSee(Room& room) {
  auto onlookers = LobbyPlayersAt(room.server, room.place);
  std::erase_if(onlookers, [&](Session* player) { return !Lobby::IsVisible(room, player->usersn); });
  return onlookers;
}

void RemoveFromList(const Room& room, Session& onlooker) {
  onlooker.Send<CS_PacketDeleteRoomRes>([&](auto& push) { push.roomno = room.Number(); });
}

void LeaveLobby(Session& player) { PlayersInLobby(player.server).erase(&player); }

void SetInLobby(Session& player, const CS_PacketSetInLobbyReq& request, CS_PacketSetInLobbyRes& answer) {
  answer.inLobby = request.inLobby;
  if (!request.inLobby) return LeaveLobby(player);
  PlayersInLobby(player.server).insert(&player);
}

// Rooms that do not fit into one message follow one by one. Quick join takes the first free room, so rooms
// whose masters have kicked the player come last.
void List(Session& player, const CS_PacketRoomlistReq& request) {
  constexpr std::size_t kMostInOneAnswer = 200;
  std::vector<std::shared_ptr<PacketRoomInfo>> rooms;
  for (Room* room : Rooms::All(player.server))
    if (room->place == Place::Of(player) && room->info.roomkind == request.roomkind &&
        Lobby::IsVisible(*room, player.usersn))
      rooms.push_back(Rooms::Info(*room));
  const auto& unkind = player.notes.Of<Lobby::HostsWhoKicked>().hosts;
  std::ranges::stable_partition(rooms, [&](auto& room) { return !unkind.contains(room->mastersn); });
  // The minimum keeps the iterator in range when fewer than 200 rooms match. With 450 rooms, 200
  // go into the answer and 250 follow as updates.
  auto rest = rooms.begin() + std::min(rooms.size(), kMostInOneAnswer);
  player.Send<CS_PacketRoomlistRes>([&](auto& answer) { answer.roominfo.assign(rooms.begin(), rest); });
  for (; rest != rooms.end(); ++rest)
    player.Send<CS_PacketRoomUpdateRes>([&](auto& push) { push.roominfo = *rest; });
}

// Hides full destinations in other channels, since players leave their room before following a friend.
void HideUnreachable(Session& player, UserStatusInfo& to) {
  using enum USER_STATUS;
  // Channel 0 means that no meeting place is known, and a player in the same channel needs no new
  // place there.
  if (!to.channelno || to.channelno == player.channel) return;
  const bool isFull = !Channels::HasFreePlace(player.server, player.gameServer, to.channelno);
  // For a player outside a room the channel is withheld; for one in a room the status changes
  // instead, to that of a running game.
  if (to.status == USER_STATUS_ONLINE && isFull) to.channelno = 0;
  if (to.status != USER_STATUS_INROOM) return;
  Room* room = Rooms::Find(player.server, to.roomno);
  // Checks the room on its own as well, since a free place in the channel does not mean a seat in
  // the room.
  if (isFull || !room || !Regulars::HasPlaceFor(*room, player.usersn)) to.status = USER_STATUS_GAME;
}

void FindPlayers(Session& player, const CS_PacketGetUserStatusReq& request,
                 CS_PacketGetUserStatusRes& answer) {
  constexpr std::size_t kMost = 300;
  // Numbers after the first 300 get no entry in the answer. StatusOf returns an entry on every
  // path, offline ones included, so the pointer is never null.
  for (int usersn : request.usersn | std::views::take(kMost)) {
    auto status = Lobby::StatusOf(player, usersn);
    HideUnreachable(player, *status);
    answer.info.push_back(status);
  }
}

// Returns the channel in which the asker can meet the player; 0 if there is none.
int ChannelOf(Session& player, Session& asker) {
  bool isAtHome = false;
  // Listeners answer through the reference in the query, so the variable is read only after Raise
  // returns; if none sets it, the player counts as not at home.
  Raise(player, Lobby::AtHomeQuery{isAtHome});
  if (isAtHome) return 0;
  if (Square::AreInSameChannel(player, asker)) return asker.channel;  // inhabitants are in every channel
  return player.gameServer == asker.gameServer ? player.channel : 0;
}

const Handlers kLobby{Answer(SetInLobby), On<CS_PacketRoomlistReq>(List), Answer(FindPlayers),
                      OnPlayerLeaving(LeaveLobby)};

}  // namespace

bool Lobby::IsVisible(Room& room, int usersn) {
  // Stays false if a damaged record cuts the check short, so such a room is hidden.
  bool isVisible = false;
  SkipIfDamaged(room.server, [&] {
    isVisible = RoomKind::Of(room).isHost(room, usersn) ||
                !Relations::HasBlocked(room.server, room.info.mastersn, usersn);
  });
  return isVisible;
}

bool Lobby::MayEnterWithoutPassword(Room& room, int usersn) {
  const auto& open = room.notes.Of<OpenInvitations>().until;
  const auto invitation = open.find(usersn);
  // An expired invitation may still be in the map, so the time decides, not the entry alone.
  return RoomKind::Of(room).isHost(room, usersn) || room.invited.contains(usersn) ||
         (invitation != open.end() && Time::Real() < invitation->second);
}

bool Lobby::MayEnter(Room& room, int usersn) {
  // For rooms that are not private only blocking counts here; a password is not looked at.
  return RoomKind::Of(room).isPrivate ? MayEnterWithoutPassword(room, usersn) : IsVisible(room, usersn);
}

void Lobby::TellChanged(Room& room) {
  for (Session* onlooker : LobbyPlayersWhoSee(room))
    onlooker->Send<CS_PacketRoomUpdateRes>([&](auto& push) { push.roominfo = Rooms::Info(room); });
}

void Lobby::SimulateRequestForAll(GameServer& server, const Message& request) {
  for (Session* player : PlayersInLobby(server)) player->Ask(0, request);
}

// Reads the room's place and master to find the onlookers, so call it while the room still exists.
void Lobby::TellClosed(Room& room) {
  for (Session* onlooker : LobbyPlayersWhoSee(room)) RemoveFromList(room, *onlooker);
}

void Lobby::ChangeVisibility(Room& room, const std::function<void()>& change) {
  // The onlookers are noted beforehand because afterwards those who lost sight of the room could
  // not be told apart from those who never saw it. The noted pointers are used after `change`, so
  // it must not end a session. Players who gain sight are sent nothing here.
  const auto saw = LobbyPlayersWhoSee(room);
  change();
  for (Session* onlooker : saw)
    if (!IsVisible(room, onlooker->usersn)) RemoveFromList(room, *onlooker);
}

void Lobby::TellLocation(GameServer& server, Place place, int usersn, int room) {
  auto push = Message::New<CS_PacketChangeLocationRes>();
  auto player = Players::Info(server, usersn);
  push->baseinfo = player->baseinfo;
  push->guildinfo = player->guildinfo;
  push->location = room ? LOCATION::ROOM : LOCATION::LOBBY;
  push->roomno = room;
  for (Session* onlooker : LobbyPlayersAt(server, place))
    if (!Relations::HasBlocked(server, usersn, onlooker->usersn)) onlooker->Send(*push);
}

// Shows a player as offline to those they blocked, except in the asker's own room. A room that the asker
// cannot enter counts as a running game, since players leave their room before following a friend.
std::shared_ptr<UserStatusInfo> Lobby::StatusOf(Session& asker, int usersn) {
  using enum USER_STATUS;
  auto status = std::make_shared<UserStatusInfo>();
  status->usersn = usersn;
  status->status = USER_STATUS_OFFLINE;
  Session* player = asker.server.FindPlayer(usersn);
  if (!player) return status;
  Room* room = Rooms::Of(*player);
  const bool isAtHome = room && RoomKind::Of(*room).isHost(*room, asker.usersn);
  // An absent player and one who has blocked the asker get the same bare offline entry.
  if (!isAtHome && Relations::HasBlocked(asker.server, usersn, asker.usersn)) return status;
  status->status = USER_STATUS_ONLINE;
  status->channelno = ChannelOf(*player, asker);
  // A room on another game server is not revealed: the status stays online, with the channel from
  // ChannelOf.
  if (!room || room->place.gameServer != asker.gameServer) return status;
  // During a first show an invitation or a host's right is needed even in a room that is not
  // private.
  const bool isForAsker =
      MayEnter(*room, asker.usersn) && (!room->isFirstShow || MayEnterWithoutPassword(*room, asker.usersn));
  status->status = room->IsOpen() && isForAsker ? USER_STATUS_INROOM : USER_STATUS_GAME;
  // Replaces the channel from ChannelOf, which for an inhabitant may be the asker's rather than
  // the room's.
  status->channelno = room->place.channel;
  status->roomno = room->Number();
  status->roomkind = room->info.roomkind;
  status->roomname = room->info.roomname;
  status->roommusicid = room->info.musicid;
  status->remainsec = RoomKind::Of(*room).secondsLeft(*room);
  return status;
}

}  // namespace Server
