// Challenges: a private room with one inhabitant as opponent, who is always ready and stays as long as the
// challenger.
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "server/core/results.hpp"
#include "server/player/portrait.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/rivals.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kOpponentsSlot = 1;  // where clients show the room's `npc`

bool IsChallenge(const Room& room) { return room.info.roomkind == ROOMKIND::ROOMKIND_CHALLENGE; }

// Copies the looks and the codes of the worn things out of the slot, so the slot must be filled
// before this is called.
std::shared_ptr<NpcInfo> DescribeOpponent(const PacketSlotUserInfo& slot) {
  auto npc = std::make_shared<NpcInfo>();
  FillPlayerFields(*npc, *slot.baseinfo);
  npc->defaultavatar = slot.baseinfo->defaultavatar;
  for (auto& worn : slot.iteminfo) npc->itemcode.push_back(worn->itemcode);
  return npc;
}

void ChooseSettings(Session& player, const CS_PacketRoomCreateReq& request, PacketRoomInfo& settings) {
  // Refuses early, before the room is set up, but reserves nobody. The inhabitant may be gone by
  // the time CallOpponent runs, which therefore checks again.
  Require(Rivals::IsRivalAvailable(player), kNoRivals);
  Choices::FillDanceSettings(player, request, settings);
}

void CallOpponent(Room& room, Session& player) {
  // The hook hears of entries into rooms of other kinds too, and of the opponent's own. Only the
  // challenger, as master of the room, may bring in an opponent; otherwise each entry could
  // reserve another.
  if (!IsChallenge(room) || room.info.mastersn != player.usersn) return;
  auto free = Inhabitants::Reserve(room.server, 1);
  // A duel cannot go on without an opponent, so slot 0 is cleared. This is put off with After, so
  // that the room is not changed while the entry is still being handled.
  if (free.empty()) return room.After(0, [](Room& room) { Rooms::Kick(room, 0); });
  Session& opponent = *free.front();
  // The inhabitant takes on the room's world and channel before being seated, so that it is in the
  // same place as the challenger.
  opponent.gameServer = room.place.gameServer;
  opponent.channel = room.place.channel;
  Rooms::Seat(room, opponent, kOpponentsSlot);
  room.slots[kOpponentsSlot]->ready = true;
  // Set last, because the description is read from the slot that Seat fills. SendOpponentHome
  // takes `npc` as the sign that an opponent is here.
  room.info.npc = DescribeOpponent(*room.slots[kOpponentsSlot]);
}

void SendOpponentHome(Room& room, int usersn) {
  // When the opponent is the one who left, nothing more is to be done; otherwise its own departure
  // would start a second removal.
  if (!room.info.npc || room.info.npc->usersn == usersn) return;
  room.After(0, [](Room& room) {
    // The session is looked up before Unseat empties the slot, because Release still needs it.
    Session& opponent = *room.sessions[kOpponentsSlot];
    Rooms::Unseat(room, kOpponentsSlot);
    Inhabitants::Release(opponent);
  });
}

// Once the game has ended, the inhabitant sends a ready request as a client would, so the
// challenger can start again without waiting. Inhabitants in other kinds of rooms are left alone.
void OfferReturnMatch(Session& me, const CS_PacketGameEndRes&) {
  if (Room* room = Rooms::Of(me); room && IsChallenge(*room))
    me.Ask<CS_PacketRoomReadyReq>(0, [](auto& request) { request.ready = true; });
}

const RoomKind kDuels{{ROOMKIND::ROOMKIND_CHALLENGE},
                      {.choose = ChooseSettings, .isPrivate = true, .isDuel = true}};
const RoomListener kOpponents{{.entered = CallOpponent, .left = SendOpponentHome}};
const Handlers kChallenges{OnInhabitantMessage(OfferReturnMatch)};

}  // namespace

}  // namespace Server
