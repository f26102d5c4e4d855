// Inhabitants in a social room: they stroll, sit, swing, wave and ride along. One brings a scooter.
#include <cmath>

#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/base/random.hpp"
#include "server/core/chance.hpp"
#include "server/rooms/social/movement.hpp"

namespace Server {

using namespace Qm;
using enum SOCIAL_ROOM_POS;
using InRooms::SlotOf;

namespace {

constexpr float kShortestRest = 7, kLongestRest = 16;  // seconds
constexpr Vector2 kSquare{2.1f, -4.3f};                // centre of the square
// On the ground: the radius of the circle around the square, the distance kept from a visited
// player, and the gap below which a place counts as taken.
constexpr float kAroundIt = 1.3f, kBeside = 0.8f, kBody = 0.5f;
constexpr int kScooter = 23001, kGestures = 9;
constexpr int kBetweenFireworks = 50;  // an inhabitant's actions per firework, on average
constexpr std::pair<SOCIAL_ROOM_POS, int> kFavourites[] = {
    {POS_CHAIR, 4}, {POS_SWING, 4}, {POS_HORSE, 6}};  // each with its number of places

// The number 0 means that nobody has it, so the next inhabitant to enter takes it.
struct Driver {  // the scooter's owner, per room
  int usersn = 0;
};

bool ChanceOneIn(int times) { return Random(0, times) == 0; }

void AskForSpot(Session& me, SOCIAL_ROOM_POS pos, int point) {
  me.Ask<CS_PacketRoomEnterPosReq>(0, [&](auto& request) { request.pos = pos, request.point = point; });
}

// True if somebody else stands or walks there.
bool IsTaken(Room& room, const Session& me, Vector2 place) {
  // A posx of 0 stands for an unknown position, and dancers at a spot do not block the ground. The
  // y of these vectors holds posz.
  return std::ranges::any_of(room.DancerSlots(), [&](int slot) {
    const auto& other = *room.slots[slot];
    return other.baseinfo->usersn != me.usersn && other.pos == POS_NONE && other.posx != 0 &&
           glm::distance(place, Vector2(other.posx, other.posz)) < kBody;
  });
}

// Walks around the centre of the square, or to a player. Visits among inhabitants would drift north.
void Stroll(Room& room, Session& me) {
  // After eight tries the last goal is used even if it is taken, so the search also ends in a
  // crowd.
  constexpr int kTries = 8;
  const auto company = room.DancerSlots();
  Vector2 way, goal;
  // The test for the first pass must come first: goal has no value yet that IsTaken could check.
  for (int i = 0; i == 0 || (i < kTries && IsTaken(room, me, goal)); ++i) {
    const int slot = PickRandom(company);
    const auto& other = *room.slots[slot];
    const bool isPlayer = room.sessions[slot] && !room.sessions[slot]->isInhabitant;
    const bool visits = isPlayer && other.pos == POS_NONE && other.posx != 0;
    // Cameras face north: an inhabitant to the south would hide the player.
    const float turn = Random(0.0f, visits ? glm::pi<float>() : glm::two_pi<float>());
    // Half a turn keeps the sine from going negative, so a visitor never ends up south of the
    // player. With a turn of pi / 2, way is (0, 1) and the goal lies 0.8 north.
    way = {std::cos(turn), std::sin(turn)};
    goal = visits ? Vector2(other.posx, other.posz) + way * kBeside : kSquare + way * kAroundIt;
  }
  me.Ask<CS_PacketRoomWalkReq>(0, [&](auto& request) {
    request.posx = goal.x, request.posz = goal.y;
    request.dirx = -way.x, request.dirz = -way.y;  // facing the centre, or the player
    request.finalstep = true;
  });
}

void LightFireworks(Room& room, Session& me) {
  const int match = room.server.catalogue.Value("MATCH_ITEMCODE1");
  Bag::Give(room.server, me.usersn, match, 1);
  me.Ask<CS_PacketFireReq>(
      0, [&](auto& request) { request.matchid = match, request.pos = room.SlotOf(me.usersn); });
}

// The first matching branch wins. Fireworks aside, somebody on foot without the scooter strolls in
// 1/2 of the cases, and gestures or looks for a spot in 1/4 each. The scooter's owner on foot only
// strolls.
void ChooseAction(Room& room, Session& me) {
  const auto& slot = SlotOf(room, me.usersn);
  if (ChanceOneIn(kBetweenFireworks)) {
    LightFireworks(room, me);
  } else if (slot.driversn) {
    if (ChanceOneIn(4)) me.Ask<CS_PacketHideOffReq>(0);
  } else if (slot.pos != POS_NONE) {
    if (ChanceOneIn(4)) {
      // Leaving comes first, because Walk ignores steps from somebody who still sits at a spot.
      AskForSpot(me, POS_NONE, 0);
      Stroll(room, me);
    } else if (slot.pos == POS_SWING) {
      // Two places share a swing: points 0 and 1 push swing 0, points 2 and 3 push swing 1.
      me.Ask<CS_PacketRoomPushSwingReq>(0, [&](auto& request) { request.point = slot.point / 2; });
    } else {
      me.Ask<CS_PacketRoomPushWaterReq>(0, [](auto& request) { request.op = 1; });
    }
  } else if (room.notes.Of<Driver>().usersn == me.usersn || ChanceOneIn(2)) {
    Stroll(room, me);
  } else if (ChanceOneIn(2)) {
    me.Ask<CS_PacketRoomSnsActionReq>(0, [](auto& request) { request.action = Random(1, kGestures + 1); });
  } else {
    auto [pos, points] = PickRandom(kFavourites);
    // The place may be occupied. TakeSpot then refuses, and the inhabitant stays on foot until the
    // next action.
    AskForSpot(me, pos, Random(0, points));
  }
}

// Each run schedules the next, with a new random rest. The timer keeps the number rather than the
// session, and the chain ends once that number has no slot in the room.
void KeepBusy(Room& room, int usersn) {
  room.After(Random(kShortestRest, kLongestRest), [usersn](Room& room) {
    if (room.SlotOf(usersn) < 0) return;
    if (!InRooms::IsInteracting(room, usersn))
      room.sessions[room.SlotOf(usersn)]->After(0, [](Session& me) {
        // The room is looked up again, since the inhabitant may have left it before this runs.
        if (Room* room = Rooms::Of(me)) ChooseAction(*room, me);
      });
    KeepBusy(room, usersn);
  });
}

void Ride(Session& me, bool rides) {
  me.Ask<CS_PacketItemEquipReq>(0,
                                [&](auto& request) { request.itemcode = kScooter, request.inuse = rides; });
}

void StartIdling(Room& room, Session& me) {
  if (!me.isInhabitant || room.info.roomkind != ROOMKIND::ROOMKIND_SNS) return;
  KeepBusy(room, me.usersn);
  // The first inhabitant to enter becomes the driver; later ones find the number set and stay on
  // foot.
  if (int& driver = room.notes.Of<Driver>().usersn; !driver) {
    if (!Bag::Find(me.server, me.usersn, kScooter)) Bag::Give(me.server, me.usersn, kScooter, Bag::kForEver);
    Ride(me, true);
    driver = me.usersn;
  }
}

// Frees the scooter for the next inhabitant who enters. Those already present do not take it over,
// as only StartIdling hands it out.
void GiveUpScooter(Room& room, int usersn) {
  if (room.notes.Of<Driver>().usersn != usersn) return;
  room.notes.Of<Driver>() = {};
  if (Session* me = room.server.FindPlayer(usersn)) Ride(*me, false);
}

// Agrees to any offer. If the seat has gone in the meantime, the handler of the answer finds out.
void AcceptRide(Session& me, const CS_PacketInviteHidemeRes& offer) {
  me.Ask<CS_PacketInviteHideResponsReq>(
      1.5, [&](auto& request) { request.driversn = offer.driversn, request.agree = true; });
}

const Handlers kIdlers{OnInhabitantMessage(AcceptRide)};
const RoomListener kIdling{{.entered = StartIdling, .left = GiveUpScooter}};

}  // namespace

}  // namespace Server
