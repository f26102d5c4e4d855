// Two players in a room play an interaction item, such as a hug, from the bag or bought on the spot.
#include "server/couples/couples.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/social/movement.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kInteraction = 323;  // item subtype

void Interact(Room& room, Session& player, const CS_PacketRoomActionReq& request) {
  constexpr double kValuePerSecond = 10000;
  const auto item = room.server.catalogue.Item(request.itemcode);
  Require(item && item->subType == kInteraction, ERROR_OPERATE_FAILED);
  Require(room.IsWaiting(), ERROR_ROOMENTER_NOT_STATE);
  Require(
      request.targetsn != player.usersn && room.IsDancer(request.targetsn) && room.IsDancer(player.usersn),
      ERROR_ROOM_ACTION_NOBODY);
  Require(!Relations::HasBlocked(room.server, request.targetsn, player.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  for (int usersn : {player.usersn, request.targetsn}) {
    auto& slot = InRooms::SlotOf(room, usersn);
    Require(slot.pos == SOCIAL_ROOM_POS::POS_NONE && !InRooms::SharesARide(slot), ERROR_ROOM_ACTION_HIDE);
    Require(!InRooms::IsInteracting(room, usersn), ERROR_ROOM_ACTION_CD);
  }
  // Limits strangers: some interactions are free, and all block the target's other actions.
  Require(Couples::PartnerOf(room.server, player.usersn) == request.targetsn ||
              Relations::MayInterrupt(room.server, request.targetsn, player.usersn, "interactions"),
          ERROR_ROOM_ACTION_CD);
  Till::UseOrBuy(player, item->id, 1, ERROR_ROOM_ACTION_NOMONEY, request.price);
  for (int usersn : {player.usersn, request.targetsn})
    InRooms::MarkInteracting(room, usersn, item->value / kValuePerSecond);
  room.Tell<CS_PacketRoomActionRes>([&](auto& push) {
    push.sourcesn = player.usersn;
    push.itemcode = item->id;
    push.targetsn = request.targetsn;
  });
}

const Handlers kInteractions{InRoom<CS_PacketRoomActionRes>(Interact)};

}  // namespace

}  // namespace Server
