// The list of a channel's rooms, and where a player can be found.
#include "server/rooms/lobby.hpp"

#include <ranges>

#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/couples/weddings.hpp"
#include "server/guilds/guilds.hpp"
#include "server/social/relations.hpp"

namespace Server {

using namespace Qm;

namespace {

struct Onlookers {
  std::set<Session*> all;
};

template <class Push>
void TellOnlookers(GameServer& server, Place place, std::function<void(Push&)> fill) {
  for (Session* player : server.notes.Of<Onlookers>().all)
    if (Place::Of(*player) == place) player->Send<Push>(fill);
}

void LookAway(Session& player) { player.server.notes.Of<Onlookers>().all.erase(&player); }

void Look(Session& player, const CS_PacketSetInLobbyReq& request, CS_PacketSetInLobbyRes& answer) {
  answer.inLobby = request.inLobby;
  if (!request.inLobby) return LookAway(player);
  player.server.notes.Of<Onlookers>().all.insert(&player);
}

// A long list does not fit into one message: the rest follows room by room.
void List(Session& player, const CS_PacketRoomlistReq& request) {
  constexpr std::size_t kMostInOneAnswer = 200;
  std::vector<std::shared_ptr<PacketRoomInfo>> rooms;
  for (Room* room : Rooms::All(player.server))
    if (room->place == Place::Of(player) && room->info.roomkind == request.roomkind)
      rooms.push_back(Rooms::Info(*room));
  auto rest = rooms.begin() + std::min(rooms.size(), kMostInOneAnswer);
  player.Send<CS_PacketRoomlistRes>([&](auto& answer) { answer.roominfo.assign(rooms.begin(), rest); });
  for (; rest != rooms.end(); ++rest)
    player.Send<CS_PacketRoomUpdateRes>([&](auto& push) { push.roominfo = *rest; });
}

void FindPlayers(Session& player, const CS_PacketGetUserStatusReq& request,
                 CS_PacketGetUserStatusRes& answer) {
  constexpr std::size_t kMost = 300;
  for (int usersn : request.usersn | std::views::take(kMost))
    answer.info.push_back(Lobby::StatusOf(player, usersn));
}

const Handlers kLobby{Answer(Look), On<CS_PacketRoomlistReq>(List), Answer(FindPlayers), Leaves(LookAway)};

}  // namespace

void Lobby::TellChanged(Room& room) {
  TellOnlookers<CS_PacketRoomUpdateRes>(room.server, room.place,
                                        [&](auto& push) { push.roominfo = Rooms::Info(room); });
}

void Lobby::TellAnchors(GameServer& server) {
  for (Session* player : server.notes.Of<Onlookers>().all) player->Ask<CS_PacketAchorInfoReq>(0);
}

void Lobby::TellGone(Room& room) {
  if (room.info.roomkind == ROOMKIND::ROOMKIND_ANCHOR) TellAnchors(room.server);
  TellOnlookers<CS_PacketDeleteRoomRes>(room.server, room.place,
                                        [&](auto& push) { push.roomno = room.Number(); });
}

void Lobby::TellWhere(GameServer& server, Place place, int usersn, int room) {
  TellOnlookers<CS_PacketChangeLocationRes>(server, place, [&](auto& push) {
    push.baseinfo = Players::Info(server, usersn)->baseinfo;
    push.guildinfo = Guilds::Summary(server, usersn);
    push.location = room ? LOCATION::ROOM : LOCATION::LOBBY;
    push.roomno = room;
  });
}

// For one whom he has blocked, a player is always away.
std::shared_ptr<UserStatusInfo> Lobby::StatusOf(Session& asker, int usersn) {
  using enum USER_STATUS;
  auto status = std::make_shared<UserStatusInfo>();
  status->usersn = usersn;
  status->status = USER_STATUS_OFFLINE;
  Session* player = asker.server.FindPlayer(usersn);
  if (!player || Relations::HasBlocked(asker.server, usersn, asker.usersn)) return status;
  status->status = USER_STATUS_ONLINE;
  status->channelno = player->channel;
  Room* room = Rooms::Of(*player);
  if (!room || room->place.gameServer != asker.gameServer) return status;
  status->status = room->Waits() ? USER_STATUS_INROOM : USER_STATUS_GAME;
  status->channelno = room->place.channel;
  status->roomno = room->Number();
  status->roomkind = room->info.roomkind;
  status->roomname = room->info.roomname;
  status->roommusicid = room->info.musicid;
  status->remainsec = Weddings::SecondsLeft(*room);
  return status;
}

}  // namespace Server
