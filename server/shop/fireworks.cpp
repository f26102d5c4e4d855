// Fireworks over a player who lights a match in a social room, from the bag or bought on the spot. The server
// sends the request's message to the room, or back with match 0 and the reason for a refusal.
#include "client/protocol/messages/matches.hpp"
#include "server/rooms/rooms.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kMost = 3;  // fireworks in `kWithin` seconds
constexpr double kWithin = 15;

void LightFireworks(Session& player, const CS_PacketFireReq& request) {
  const Catalogue& values = player.server.catalogue;
  Room* room = Rooms::Of(player);
  Require(room && room->info.roomkind == ROOMKIND::ROOMKIND_SNS && room->SlotOf(player.usersn) == request.pos,
          ERROR_OPERATE_FAILED);
  const bool isGreat = request.matchid == values.Value("MATCH_ITEMCODE2");
  Require(isGreat || request.matchid == values.Value("MATCH_ITEMCODE1"), ERROR_OPERATE_FAILED);
  Till::UseOrBuy(player, request.matchid, 1, ERROR_ROOM_ACTION_NOMONEY, request.price);
  Bag::Reward(player.server, player.usersn, values.Value(isGreat ? "FIRE_GIFTID2" : "FIRE_GIFTID1"), 1);
  Require(player.IsWithinRateLimit("fireworks", kMost, kWithin), ERROR_ROOM_ACTION_CD);
  room->Tell<CS_PacketFireReq>([&](auto& push) { push.matchid = request.matchid, push.pos = request.pos; });
}

void LightOrRefuse(Session& player, const CS_PacketFireReq& request) {
  try {
    LightFireworks(player, request);
    player.StoreGrantedRequest();
  } catch (const Refusal& refusal) {
    player.RollBack();
    player.Send<CS_PacketFireReq>([&](auto& answer) { answer.pos = static_cast<int>(refusal.code); });
  }
}

const Handlers kFireworks{On<CS_PacketFireReq>(LightOrRefuse)};

}  // namespace

}  // namespace Server
