// The list of a channel's rooms, and where a player can be found.
#include "server/rooms/lobby.hpp"

#include <ranges>

#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/player/channels.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/regulars.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

struct Looking {
  std::set<Session*> all;
};
auto& Onlookers(GameServer& server) { return server.notes.Of<Looking>().all; }

std::vector<Session*> OnlookersAt(GameServer& server, Place place) {
  std::vector<Session*> there;
  std::ranges::copy_if(Onlookers(server), std::back_inserter(there),
                       [&](Session* player) { return Place::Of(*player) == place; });
  return there;
}

std::vector<Session*> ThoseWhoSee(Room& room) {
  auto onlookers = OnlookersAt(room.server, room.place);
  std::erase_if(onlookers, [&](Session* player) { return !Lobby::Shows(room, player->usersn); });
  return onlookers;
}

void CrossOut(const Room& room, Session& onlooker) {
  onlooker.Send<CS_PacketDeleteRoomRes>([&](auto& push) { push.roomno = room.Number(); });
}

void LookAway(Session& player) { Onlookers(player.server).erase(&player); }

void Look(Session& player, const CS_PacketSetInLobbyReq& request, CS_PacketSetInLobbyRes& answer) {
  answer.inLobby = request.inLobby;
  if (!request.inLobby) return LookAway(player);
  Onlookers(player.server).insert(&player);
}

// A long list does not fit into one message: the rest follows room by room. Who joins quickly gets the first
// that is free, so rooms of hosts who have put him out come last.
void List(Session& player, const CS_PacketRoomlistReq& request) {
  constexpr std::size_t kMostInOneAnswer = 200;
  std::vector<std::shared_ptr<PacketRoomInfo>> rooms;
  for (Room* room : Rooms::All(player.server))
    if (room->place == Place::Of(player) && room->info.roomkind == request.roomkind &&
        Lobby::Shows(*room, player.usersn))
      rooms.push_back(Rooms::Info(*room));
  const auto& unkind = player.notes.Of<Lobby::PutOutBy>().hosts;
  std::ranges::stable_partition(rooms, [&](auto& room) { return !unkind.contains(room->mastersn); });
  auto rest = rooms.begin() + std::min(rooms.size(), kMostInOneAnswer);
  player.Send<CS_PacketRoomlistRes>([&](auto& answer) { answer.roominfo.assign(rooms.begin(), rest); });
  for (; rest != rooms.end(); ++rest)
    player.Send<CS_PacketRoomUpdateRes>([&](auto& push) { push.roominfo = *rest; });
}

// Whoever follows a friend into another channel gives up his own room first; in the same one, the door itself
// says why it stays closed.
void CloseWaysToNowhere(Session& player, UserStatusInfo& to) {
  using enum USER_STATUS;
  if (!to.channelno || to.channelno == player.channel) return;
  const bool isFull = !Channels::HasRoom(player.server, player.gameServer, to.channelno);
  if (to.status == USER_STATUS_ONLINE && isFull) to.channelno = 0;
  if (to.status != USER_STATUS_INROOM) return;
  Room* room = Rooms::Find(player.server, to.roomno);
  if (isFull || !room || !Regulars::HasPlaceFor(*room, player.usersn)) to.status = USER_STATUS_GAME;
}

void FindPlayers(Session& player, const CS_PacketGetUserStatusReq& request,
                 CS_PacketGetUserStatusRes& answer) {
  constexpr std::size_t kMost = 300;
  for (int usersn : request.usersn | std::views::take(kMost)) {
    auto status = Lobby::StatusOf(player, usersn);
    CloseWaysToNowhere(player, *status);
    answer.info.push_back(status);
  }
}

// On whose square the asker meets them; 0: on none.
int ChannelOf(Session& player, Session& asker) {
  bool isAtHome = false;
  Raise(player, Lobby::IsSought{isAtHome});
  if (isAtHome) return 0;
  if (Square::ShareAChannel(player, asker)) return asker.channel;  // the town's people are seen from each
  return player.gameServer == asker.gameServer ? player.channel : 0;
}

const Handlers kLobby{Answer(Look), On<CS_PacketRoomlistReq>(List), Answer(FindPlayers), Leaves(LookAway)};

}  // namespace

bool Lobby::Shows(Room& room, int usersn) {
  return RoomKind::Of(room).isHost(room, usersn) ||
         !Relations::HasBlocked(room.server, room.info.mastersn, usersn);
}

bool Lobby::Expects(Room& room, int usersn) {
  const auto& open = room.notes.Of<OpenInvitations>().until;
  const auto invitation = open.find(usersn);
  return RoomKind::Of(room).isHost(room, usersn) || room.invited.contains(usersn) ||
         (invitation != open.end() && Time::Real() < invitation->second);
}

bool Lobby::OpensTo(Room& room, int usersn) {
  return RoomKind::Of(room).isPrivate ? Expects(room, usersn) : Shows(room, usersn);
}

void Lobby::TellChanged(Room& room) {
  for (Session* onlooker : ThoseWhoSee(room))
    onlooker->Send<CS_PacketRoomUpdateRes>([&](auto& push) { push.roominfo = Rooms::Info(room); });
}

void Lobby::AskAnew(GameServer& server, const Message& request) {
  for (Session* player : Onlookers(server)) player->Ask(0, request);
}

void Lobby::TellGone(Room& room) {
  for (Session* onlooker : ThoseWhoSee(room)) CrossOut(room, *onlooker);
}

void Lobby::Change(Room& room, const std::function<void()>& change) {
  const auto saw = ThoseWhoSee(room);
  change();
  for (Session* onlooker : saw)
    if (!Shows(room, onlooker->usersn)) CrossOut(room, *onlooker);
}

void Lobby::TellWhere(GameServer& server, Place place, int usersn, int room) {
  auto push = Message::New<CS_PacketChangeLocationRes>();
  auto player = Players::Info(server, usersn);
  push->baseinfo = player->baseinfo;
  push->guildinfo = player->guildinfo;
  push->location = room ? LOCATION::ROOM : LOCATION::LOBBY;
  push->roomno = room;
  for (Session* onlooker : OnlookersAt(server, place))
    if (!Relations::HasBlocked(server, usersn, onlooker->usersn)) onlooker->Send(*push);
}

// For one whom he has blocked, a player is always away, unless the room is that one's own, too. Whom a room
// does not let in is told that they dance there: who follows a friend gives up his own room first.
std::shared_ptr<UserStatusInfo> Lobby::StatusOf(Session& asker, int usersn) {
  using enum USER_STATUS;
  auto status = std::make_shared<UserStatusInfo>();
  status->usersn = usersn;
  status->status = USER_STATUS_OFFLINE;
  Session* player = asker.server.FindPlayer(usersn);
  if (!player) return status;
  Room* room = Rooms::Of(*player);
  const bool isAtHome = room && RoomKind::Of(*room).isHost(*room, asker.usersn);
  if (!isAtHome && Relations::HasBlocked(asker.server, usersn, asker.usersn)) return status;
  status->status = USER_STATUS_ONLINE;
  status->channelno = ChannelOf(*player, asker);
  if (!room || room->place.gameServer != asker.gameServer) return status;
  const bool isForAsker =
      OpensTo(*room, asker.usersn) && (!room->isFirstShow || Expects(*room, asker.usersn));
  status->status = room->IsOpen() && isForAsker ? USER_STATUS_INROOM : USER_STATUS_GAME;
  status->channelno = room->place.channel;
  status->roomno = room->Number();
  status->roomkind = room->info.roomkind;
  status->roomname = room->info.roomname;
  status->roommusicid = room->info.musicid;
  status->remainsec = RoomKind::Of(*room).secondsLeft(*room);
  return status;
}

}  // namespace Server
