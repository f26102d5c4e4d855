// Lists the players of a channel, and sends player cards.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/core/damaged_record.hpp"
#include "server/couples/house.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/shop/presents.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

void Add(std::vector<std::shared_ptr<UserListInfo>>& people, Session& reader, Session& other) {
  auto& server = reader.server;
  if (!Players::Exists(server, other.usersn)) return;
  // Blocked readers see `other` only on the square.
  if (!Square::IsKnownToOthers(other) && Relations::HasBlocked(server, other.usersn, reader.usersn)) return;
  auto& base = Players::Base(server, other.usersn);
  auto info = std::make_shared<UserListInfo>();
  FillPlayerFields(*info, base);
  info->photos = base.photos;
  info->medias = base.medias;
  info->guildid = Guilds::Of(server, base.usersn);
  info->roomno = other.room;
  info->location = info->roomno                     ? LOCATION::ROOM
                   : Square::IsKnownToOthers(other) ? LOCATION::LOBBY
                                                    : LOCATION::NO_WHERE;
  people.push_back(info);
}

// Lists the whole channel. Puts the player on the square, unless in a room or a house.
void List(Session& player, const CS_PacketUserlistReq&) {
  player.Send<CS_PacketUserlistRes>([&](auto& answer) {
    for (Session* other : player.server.Players())
      if (other != &player && Square::AreInSameChannel(player, *other))
        SkipIfDamaged(player.server, [&] { Add(answer.userinfo, player, *other); });
  });
  const bool isElsewhere = player.room || House::IsInside(player);
  if (isElsewhere || Square::Has(player) || !Players::Exists(player.server, player.usersn)) return;
  Square::Arrive(player);
  Square::SendPlaceTo(player, player);
}

// Sends a player's card; it is empty for an unknown number. For players on the square, place and action
// follow. Blocked players always see the blocker as offline.
void SendPlayerCard(Session& player, const CS_PacketUserinfoDetailReq& request) {
  bool isBlocked = true;  // also if the block list is unreadable
  SkipIfDamaged(player.server,
                [&] { isBlocked = Relations::HasBlocked(player.server, request.targetsn, player.usersn); });
  Session* other = isBlocked ? nullptr : player.server.FindPlayer(request.targetsn);
  player.Send<CS_PacketUserinfoDetailRes>([&](auto& answer) {
    if (!Players::Exists(player.server, request.targetsn)) return;
    auto info = Players::Info(player.server, request.targetsn);
    answer.baseinfo = info->baseinfo;
    answer.iteminfo = info->iteminfo;
    answer.guildinfo = info->guildinfo;
    SkipIfDamaged(player.server, [&] {
      auto& presents = player.server.store.Get<Kept::Presents>(request.targetsn);
      answer.itemcode = presents.codes;
      answer.itemcnt = presents.counts;
    });
    answer.isonline = other != nullptr;
    answer.channelno = other ? other->channel : 0;
    answer.roomno = other ? other->room : 0;
  });
  // On the square, players also see those who have blocked them.
  if (Session* seen = player.server.FindPlayer(request.targetsn); seen && seen != &player)
    Square::SendPlaceTo(player, *seen);
}

const Handlers kPassersBy{On<CS_PacketUserlistReq>(List), On<CS_PacketUserinfoDetailReq>(SendPlayerCard)};

}  // namespace

}  // namespace Server
