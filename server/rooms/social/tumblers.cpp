// Tumblers appear in social rooms at times. The first player to catch one holds it until they disappear, and
// gets a present.
#include "server/rooms/social/tumblers.hpp"

#include "client/protocol/messages/item_use.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr double kFirstAfter = 20;  // seconds; early, so that newcomers see them

struct Tumblers {
  bool run = false;
  std::vector<int> holders;  // by tumbler, 0 if free; empty while there are none
  int since = 0;
};

void RefreshSlots(Room& room) {
  for (Session* player : room.sessions)
    if (player && !player->isInhabitant) player->Ask<CS_PacketRoomSlotlistReq>(0);
}

void ShowTumblers(Room& room) {
  const Catalogue& values = room.server.catalogue;
  auto& tumblers = room.notes.Of<Tumblers>();
  tumblers.holders.assign(values.Value("BUDAOWENG_CNT"), 0);
  tumblers.since = Now();
  RefreshSlots(room);
  room.After(values.Value("BUDAOWENG_TIMELIMIT"),
             [](Room& room) { room.notes.Of<Tumblers>().holders.clear(); });
}

void StartShowingTumblers(Room& room, Session&) {
  if (room.info.roomkind == ROOMKIND::ROOMKIND_SNS && !std::exchange(room.notes.Of<Tumblers>().run, true))
    room.After(kFirstAfter, [](Room& room) {
      room.After(0, ShowTumblers);
      room.Every([](Room& room) -> double { return room.server.catalogue.Value("BUDAOWENG_CD"); },
                 ShowTumblers);
    });
}

void Catch(Session& player, const CS_PacketBudaowenReq& request, CS_PacketItemUseRes& answer) {
  answer.id1 = request.id1;  // the request has no answer of its own
  answer.id2 = request.id2;
  Room* room = Rooms::Of(player);
  Require(room, ERROR_OPERATE_FAILED);
  auto& holders = room->notes.Of<Tumblers>().holders;
  Require(request.idx >= 0 && request.idx < std::ssize(holders), ERROR_OPERATE_FAILED);
  Require(!holders[request.idx], ERROR_HOUSE_POS_FULL);
  const Catalogue& values = player.server.catalogue;
  answer.itemcode = values.Value("BUDAOWENG_GIFTID");
  answer.gotcode = {answer.itemcode};
  answer.gotcnt = {1};
  Bag::Reward(player.server, player.usersn, answer.itemcode, 1);
  // A player gets one tumbler per appearance, even after changing rooms.
  const int pause = values.Value("BUDAOWENG_CD") - values.Value("BUDAOWENG_TIMELIMIT");
  Require(player.IsWithinRateLimit("tumbler", 1, pause), ERROR_ROOM_ACTION_CD);
  holders[request.idx] = player.usersn;
  RefreshSlots(*room);
}

const Handlers kTumblers{Answer(Catch)};
const RoomListener kTumbling{{.entered = StartShowingTumblers}};

}  // namespace

void InRooms::ListTumblers(Room& room, CS_PacketRoomSlotlistRes& list) {
  auto& tumblers = room.notes.Of<Tumblers>();
  list.budaoweng_sn = tumblers.holders;
  list.randseed = tumblers.since;  // start time for clients
}

}  // namespace Server
