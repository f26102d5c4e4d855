// Inhabitants give players in their room a small present now and then, and thank for presents. Presents may
// not cover the notes of a song: if one is due then, it waits for the end.
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/base/random.hpp"
#include "server/core/chance.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr float kShortestPause = 90, kLongestPause = 240;  // seconds
constexpr int kMostPopularity = 10;                        // per present
constexpr int kWaysToThank = 4, kThinkSeconds = 2, kThanksPause = 15;

// isDue remembers a present whose time came while the room was not waiting. hasBegun keeps a
// second real player from starting a second timer.
struct GivingState {  // per room
  bool hasBegun = false, isDue = false;
};

void GivePresent(Room& room) {
  auto& isDue = room.notes.Of<GivingState>().isDue;
  // Sets the mark during a song and clears it otherwise, so a present that was held back is given
  // once.
  isDue = !room.IsWaiting();
  if (isDue) return;
  std::vector<Session*> givers, players;
  for (Session* each : room.sessions)
    if (each) (each->isInhabitant ? givers : players).push_back(each);
  auto presents = room.server.catalogue.Items(static_cast<int>(BIGTYPE::BIGTYPE_LIWU));
  std::erase_if(presents, [](auto* each) { return each->value > kMostPopularity; });
  if (givers.empty() || players.empty() || presents.empty()) return;
  Session& giver = *PickRandom(givers);
  const int present = PickRandom(presents)->id, target = PickRandom(players)->usersn;
  // Puts the present into the giver's bag first, because the request below goes the way of a
  // player's own and takes the item from there.
  Bag::Reward(room.server, giver.usersn, present, 1);
  giver.Ask<CS_PacketItemSendPresentReq>(0, [&](auto& request) {
    request.itemcode = present;
    request.itemcnt = 1;
    request.targetsn = target;
  });
}

void StartGiving(Room& room, Session& player) {
  // Inhabitants fail the first test and leave hasBegun alone, so the timer starts with the first
  // real player. A new random pause is drawn for each round.
  if (!player.isInhabitant && !std::exchange(room.notes.Of<GivingState>().hasBegun, true))
    room.Every([](Room&) -> double { return Random(kShortestPause, kLongestPause); }, GivePresent);
}

void GiveDuePresent(Room& room) {
  // GivePresent looks at the room's state again. If a song has begun by then, the present stays
  // due.
  if (room.IsWaiting() && room.notes.Of<GivingState>().isDue) room.After(0, GivePresent);
}

// A room hears of presents to others too, hence the test of targetsn. The rate limit is asked
// last, so that those notices do not use up the one thanks in 15 seconds.
void Thank(Session& me, const CS_PacketItemSendPresentRes& notice) {
  if (notice.res != ret_error_code::ERROR_SEND_PRESENT_NOTICE || notice.targetsn != me.usersn ||
      !me.IsWithinRateLimit("thanks", 1, kThanksPause))
    return;
  auto& catalogue = me.server.catalogue;
  const std::string thanks =
      catalogue.Text(Format("server_thanks_{0}", Random(0, kWaysToThank)),
                     Players::Base(me.server, notice.sourcesn).nick, catalogue.Item(notice.itemcode)->name);
  // Thanks aloud if the giver is in the same room, and by private message otherwise.
  if (Room* room = Rooms::Of(me); room && room->SlotOf(notice.sourcesn) >= 0)
    return me.Ask<CS_PacketChatRoomReq>(kThinkSeconds, [&](auto& request) { request.content = thanks; });
  me.Ask<CS_PacketChatPrivateReq>(kThinkSeconds, [&](auto& request) {
    request.targetsn = notice.sourcesn;
    request.content = thanks;
  });
}

const Handlers kThanks{OnInhabitantMessage(Thank)};
const RoomListener kAdmirers{{.entered = StartGiving, .changesState = GiveDuePresent}};

}  // namespace

}  // namespace Server
