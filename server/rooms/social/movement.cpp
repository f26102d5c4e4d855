/*
 * Keeps track of where the players in a room stand, sit and move, runs the swings and the carousel
 * of social rooms, and pays experience for staying there. A request first changes the player's
 * slot, then the room is told, for frequent changes through SendRateLimited, whose callbacks check
 * or read the slot again when they run. Swings, carousel and interactions live in the room's notes
 * and are shared by the handlers and timers. Whoever changes a slot's spot must call
 * TurnCarouselForRiders afterwards, because it decides by the slots whether the carousel turns.
 */
#include "server/rooms/social/movement.hpp"

#include "client/protocol/messages/rooms.hpp"
#include "server/core/checks.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/programmes.hpp"

namespace Server {

using namespace Qm;
using enum SOCIAL_ROOM_POS;
using enum ret_error_code;
using InRooms::SlotOf;

namespace {

// Walk applies this limit to the direction as well as to the position.
constexpr float kFarthest = 100;  // well beyond any scene's edge
constexpr int kLastPoint = 99, kLastAction = 99;
constexpr int kSwings = 2, kHighestSwing = 3;
constexpr double kShortestPause = 0.15;  // seconds between two updates about a player
constexpr double kSwingCycle = 2;
constexpr double kSwingSlowsAfter = 6.5;  // seconds; not whole cycles, so that clients know before the next

bool IsSocial(const Room& room) { return room.info.roomkind == ROOMKIND::ROOMKIND_SNS; }
// Swimmers move about like walkers, although they are at a spot. Passengers are carried by their
// driver, so their own steps do not count.
bool MayWalk(const PacketSlotUserInfo& slot) {
  return (slot.pos == POS_NONE || slot.pos == POS_SWIM) && !slot.driversn;
}

// Limits the rate of updates; the others get the latest state.
void SendRateLimited(Session& player, const char* topic, std::function<void(Room&, Session&)> tell) {
  // Remembers the room's number: if the player has changed rooms by the time this runs, the update
  // is dropped instead of reaching the wrong room. Each topic has its own limit, so walking does
  // not hold up gestures.
  player.RunRateLimited(topic, kShortestPause, [number = player.room, tell](Session& player) {
    if (player.room == number) tell(*Rooms::Of(player), player);
  });
}

// Swings and the carousel

// Speeds up and slows down exactly as in the clients.
class Carousel {
 public:
  // Starts or stops the carousel. True if that is a change.
  bool SetTurning(bool yes) {
    // The state so far must be worked out before `turns` changes, because CurrentState uses
    // `turns` for the whole time since the latest change. A call without a change only moves the
    // starting point.
    const PacketCarousel now = CurrentState();
    turned = now.turned, speed = now.speed, since = Time::Real();
    return std::exchange(turns, yes) != yes;
  }
  bool IsTurning() const { return turns; }
  PacketCarousel CurrentState() const {
    constexpr double kGain = 0.2;  // speed gained per second
    // The change stops at the target speed, 1 when turning and 0 when not. From rest, full speed
    // takes 1 / 0.2 = 5 seconds.
    const double time = Time::Real() - since, change = std::min(time * kGain, std::abs(turns - speed));
    PacketCarousel now;
    now.speed = static_cast<float>(turns ? speed + change : speed - change);
    // Takes the way at the target speed and corrects it for the seconds spent changing speed, at
    // their average speed. Ten seconds after a start from rest: 10 - (1 - 0.5) * 1 / 0.2 = 7.5,
    // which is 2.5 while speeding up and 5 at full speed. Ten seconds after a stop from full speed
    // it adds 2.5.
    now.turned =
        static_cast<float>(turned + turns * time - (turns - (speed + now.speed) / 2) * change / kGain);
    return now;
  }

 private:
  bool turns = false;
  double since = 0, turned = 0, speed = 0;  // state at the latest change
};

// The speed runs from 0 to kHighestSwing and equals the number of pushes that have not worn off
// yet.
struct Swing {
  int speed = 0;                // how high the swing goes
  double since = 0, rests = 0;  // start of its first cycle, end of its last
  double SecondsIntoCycle() const { return std::fmod(Time::Real() - since, kSwingCycle); }
};

struct Playground {
  std::array<Swing, kSwings> swings;
  Carousel carousel;
};

// Adds one entry per swing and one for the carousel. The carousel's entry is 1 or 0 for whether it
// is meant to turn, so it is already 0 while the carousel slows down.
void FillSpeeds(Room& room, CS_PacketRoomPosSpeedRes& message) {
  auto add = [&](SOCIAL_ROOM_POS pos, int point, int speed) {
    auto& entry = *message.speeds.emplace_back(std::make_shared<sPosSpeed>());
    entry.pos = pos, entry.point = point, entry.speed = speed;
  };
  auto& playground = room.notes.Of<Playground>();
  for (int swing = 0; swing < kSwings; ++swing) add(POS_SWING, swing, playground.swings[swing].speed);
  add(POS_HORSE, 0, playground.carousel.IsTurning());
}

// Sends the carousel's position only at rest: corrections while it turns would make it jerk.
void TellSpeeds(Room& room) {
  room.Tell<CS_PacketRoomPosSpeedRes>([&](auto& push) {
    FillSpeeds(room, push);
    const auto carousel = room.notes.Of<Playground>().carousel.CurrentState();
    if (carousel.speed == 0) push.carousel = std::make_shared<PacketCarousel>(carousel);
  });
}

// Unlike TellSpeeds, this gives one player the carousel's position even while it turns, and how
// far each swing is into its cycle, in the order of the swings.
void SendSpeeds(Room& room, Session& player, const CS_PacketRoomPosSpeedReq&) {
  player.Send<CS_PacketRoomPosSpeedRes>([&](auto& answer) {
    FillSpeeds(room, answer);
    const auto& playground = room.notes.Of<Playground>();
    answer.carousel = std::make_shared<PacketCarousel>(playground.carousel.CurrentState());
    for (auto& swing : playground.swings)
      answer.cycles.push_back(static_cast<float>(swing.SecondsIntoCycle()));
  });
}

// Tells the room only when the first rider gets on or the last one gets off; a second rider
// changes nothing.
void TurnCarouselForRiders(Room& room) {
  const bool hasRider = std::ranges::any_of(room.slots, [](auto& slot) { return slot->pos == POS_HORSE; });
  if (room.notes.Of<Playground>().carousel.SetTurning(hasRider)) TellSpeeds(room);
}

void TellSwing(Room& room, int swing) {
  room.Tell<CS_PacketRoomPushSwingRes>(
      [&](auto& push) { push.point = swing, push.speed = room.notes.Of<Playground>().swings[swing].speed; });
}

// Speeds up a swing. Each push wears off by itself.
void PushSwing(Room& room, Session&, const CS_PacketRoomPushSwingReq& request) {
  Require(IsSocial(room) && request.point >= 0 && request.point < kSwings, ERROR_OPERATE_FAILED);
  auto& [speed, since, rests] = room.notes.Of<Playground>().swings[request.point];
  // A push at the highest speed starts no timer either. Otherwise more timers than speed steps
  // would run, and the speed would fall below 0.
  if (speed == kHighestSwing) return;
  // A new cycle starts only if the swing has come to rest. A push during the last cycle keeps the
  // old start, so the swing does not jump.
  if (++speed == 1 && Time::Real() >= rests) since = Time::Real();
  TellSwing(room, request.point);
  // The delay grows with the speed, so quick pushes wear off one by one: three at once end after
  // 6.5, 13 and 19.5 seconds.
  room.After(kSwingSlowsAfter * speed, [point = request.point](Room& room) {
    auto& swing = room.notes.Of<Playground>().swings[point];
    // The swing finishes its cycle before it rests. A single push at second 0 wears off at 6.5,
    // which is 0.5 into the fourth cycle, so the rest begins at 6.5 + 2 - 0.5 = 8.
    if (--swing.speed == 0) swing.rests = Time::Real() + kSwingCycle - swing.SecondsIntoCycle();
    TellSwing(room, point);
  });
}

// The claw machine. There is only one place in front of it, which a player loses to the next one after a
// while; the game itself goes on in its window.

struct ClawMachineTurn {  // per player
  // TakeSpot sets this for any spot, but only the claw machine uses it.
  double since = 0;
};

// The holder of any other spot may stay as long as they like. At the claw machine, a holder
// without a session makes way at once, others after 30 seconds, and only when somebody else asks
// for the place.
bool MustMakeWay(const Room& room, const PacketSlotUserInfo& holder) {
  constexpr double kTurn = 30;  // seconds
  Session* player = room.sessions[room.SlotOf(holder.baseinfo->usersn)];
  return holder.pos == POS_CLAWTOY &&
         (!player || Time::Real() - player->notes.Of<ClawMachineTurn>().since >= kTurn);
}

// Also used to make somebody stand up, with POS_NONE. It checks nothing, so callers must have
// validated the spot.
void PlaceAtSpot(Room& room, PacketSlotUserInfo& slot, SOCIAL_ROOM_POS pos, int point) {
  slot.pos = pos, slot.point = point, slot.action = 0;
  room.Tell<CS_PacketRoomEnterPosRes>([&](auto& push) {
    push.usersn = slot.baseinfo->usersn;
    push.pos = pos, push.point = point;
  });
}

// Updates about players, and rewards for their stay

void Fly(Room& room, Session& player, const CS_PacketRoomFlyStateReq& request) {
  // Any value other than flying counts as walking, so no unknown state reaches the slot or the
  // other clients.
  const auto state = request.state == FLY_STATE::STATE_FLY ? FLY_STATE::STATE_FLY : FLY_STATE::STATE_WALK;
  SlotOf(room, player.usersn).flystate = state;
  SendRateLimited(player, "fly", [state](Room& room, Session& player) {
    room.Tell<CS_PacketRoomFlyStateRes>([&](auto& push) { push.usersn = player.usersn, push.state = state; });
  });
}

void PlayAtSpot(Room& room, Session& player, const CS_PacketRoomPushWaterReq& request) {
  if (SlotOf(room, player.usersn).pos == POS_NONE) return;
  SendRateLimited(player, "play", [op = request.op](Room& room, Session& player) {
    room.Tell<CS_PacketRoomPushWaterRes>([&](auto& push) { push.usersn = player.usersn, push.op = op; });
  });
}

struct Interactions {           // players who are hugging, or the like
  // Entries are not removed when their time is up; IsInteracting compares them with the clock.
  std::map<int, double> until;  // by player
};

void ShowNewLooks(Session& player, const LooksChanged&) {
  Room* room = Rooms::Of(player);
  if (!room) return;
  // The slot is refreshed at once, and only the message waits for the rate limit.
  Rooms::DescribePlayer(player.server, player.usersn, SlotOf(*room, player.usersn));
  SendRateLimited(player, "looks", [](Room& room, Session& player) {
    room.Tell<CS_PacketRoomUserUpdateRes>([&](auto& push) { push.usersn = player.usersn; });
  });
}

// Pays experience for time in company.
void RewardStay(Session& player) {
  Room* room = Rooms::Of(player);
  // Inhabitants count as company here, though RewardAll pays only players.
  if (!room || room->DancerSlots().size() < 2) return;
  auto gain = Message::New<CS_PacketRoomAddExpRes>();
  gain->usersn = player.usersn;
  gain->exp = player.server.catalogue.Value("LEISURE_ROOM_EXP");
  gain->newlevel = Experience::Give(player.server, player.usersn, gain->exp);
  // Must come before the room is told, as listeners may still raise the amounts in the message.
  Raise(player, EarnedInSocialRoom{*gain});
  room->Tell(*gain);
}

void RewardAll(Room& room) {
  // Slots without a session get nothing. RewardStay looks up the room again when it runs, in case
  // the player has left.
  for (Session* player : room.sessions)
    if (player && !player->isInhabitant) player->After(0, RewardStay);
}

void StartStayRewards(Room& room, Session& player) {
  player.notes.Of<InRooms::Arrival>().isThere = false;
  struct Rewards {
    bool run = false;
  };
  // The flag is kept per room, so only the first arrival starts the timer. Without it, each
  // arrival would add another one, and everybody would be paid several times per interval.
  if (IsSocial(room) && !std::exchange(room.notes.Of<Rewards>().run, true))
    room.Every([](Room& room) -> double { return room.server.catalogue.Value("LEISURE_ROOM_TIME_CD"); },
               RewardAll);
}

void ResetPositions(Room& room, std::vector<std::shared_ptr<PacketRecord>>&) {
  // Zero marks a position as unknown until the next step; Stroll and PlaceBesideRide rely on that.
  for (auto& slot : room.slots) slot->posx = slot->posy = slot->posz = 0, slot->action = 0;
}

void FillPartySettings(Session& player, const CS_PacketRoomCreateReq&, PacketRoomInfo& settings) {
  settings.stageid = Choices::SocialStage(player.server);
}

const Handlers kMovement{InRoom<CS_PacketRoomPosSpeedRes>(SendSpeeds),
                         InRoom<CS_PacketRoomPushSwingRes>(PushSwing), InRoom<CS_PacketRoomFlyStateRes>(Fly),
                         InRoom<CS_PacketRoomPushWaterRes>(PlayAtSpot), When(ShowNewLooks)};
const RoomKind kParties{
    {ROOMKIND::ROOMKIND_SNS},
    {.choose = FillPartySettings, .slots = kBigRoom, .hasWatchers = false, .company = 4, .hasRounds = false}};
const Programmes kParty{{.name = "server_room_social", .kind = ROOMKIND::ROOMKIND_SNS}};
// A rider who leaves the room sends no request to leave the spot, so the carousel is checked here
// too.
const RoomListener kStays{{.entered = StartStayRewards,
                           .left = [](Room& room, int) { TurnCarouselForRiders(room); },
                           .roundEnds = ResetPositions}};

}  // namespace

bool InRooms::IsInteracting(Room& room, int usersn) {
  // Tests with contains first, because reading with [] alone would add an entry for each player
  // asked about.
  auto& busy = room.notes.Of<Interactions>().until;
  return busy.contains(usersn) && busy[usersn] > Time::Real();
}

void InRooms::MarkInteracting(Room& room, int usersn, double seconds) {
  // Replaces an earlier end, even a later one.
  room.notes.Of<Interactions>().until[usersn] = Time::Real() + seconds;
}

// Steps that are not allowed are ignored without an answer. Accepted ones go into the slot at
// once, even if the rate limit holds back the message, so the next message carries the newest
// position.
void InRooms::Walk(Room& room, Session& player, const CS_PacketRoomWalkReq& request) {
  auto& slot = SlotOf(room, player.usersn);
  if (!room.IsWaiting() || !room.IsDancer(player.usersn) || !MayWalk(slot) ||
      !IsWithin(kFarthest, {request.posx, request.posy, request.posz, request.dirx, request.dirz}))
    return;
  slot.posx = request.posx, slot.posy = request.posy, slot.posz = request.posz;
  slot.dirx = request.dirx, slot.dirz = request.dirz;
  slot.action = 0;
  SendRateLimited(
      player, "walk",
      [isLast = request.finalstep, tick = request.tick, spot = slot.pos](Room& room, Session& player) {
        auto& slot = SlotOf(room, player.usersn);
        // For example, the player has sat down, boarded a ride or gone swimming since the step was
        // sent.
        if (!MayWalk(slot) || slot.pos != spot) return;  // the step is outdated
        room.Tell<CS_PacketRoomWalkRes>([&](auto& push) {
          push.usersn = player.usersn;
          push.posx = slot.posx, push.posy = slot.posy, push.posz = slot.posz;
          push.dirx = slot.dirx, push.dirz = slot.dirz;
          push.finalstep = isLast;
          push.tick = tick;
        });
      });
}

// A refusal goes to the player alone. Success is announced by PlaceAtSpot to the room, so the
// prepared answer is then not sent.
void InRooms::TakeSpot(Room& room, Session& player, const CS_PacketRoomEnterPosReq& request) {
  auto answer = Message::New<CS_PacketRoomEnterPosRes>();
  answer->usersn = player.usersn;
  auto& slot = SlotOf(room, player.usersn);
  const auto holder = std::ranges::find_if(room.slots, [&](auto& other) {
    // Standing is not a place that can be taken, so leaving a spot never fails for being full.
    return request.pos != POS_NONE && other->pos == request.pos && other->point == request.point;
  });
  const bool isTaken = holder != room.slots.end();
  // Two swings have four places, points 0 to 3; other spots accept points up to 99. These checks
  // come before the rate limit, so invalid requests do not use it up.
  if (!IsSocial(room) || request.pos < POS_NONE || request.pos > POS_CLAWTOY || request.point < 0 ||
      request.point > (request.pos == POS_SWING ? 2 * kSwings - 1 : kLastPoint))
    answer->res = ERROR_OPERATE_FAILED;
  else if (!player.IsWithinRateLimit("spot", 10, 5))
    answer->res = ERROR_ROOM_ACTION_CD;
  else if (SharesARide(slot))
    answer->res = ERROR_ROOM_ACTION_HIDE;
  else if (isTaken && !MustMakeWay(room, **holder))
    answer->res = ERROR_HOUSE_POS_FULL;
  if (answer->res != ERROR_NONE) return player.Send(*answer);

  // The former holder is moved away first, so that the room never sees two players in one place.
  if (isTaken) PlaceAtSpot(room, **holder, POS_NONE, 0);
  PlaceAtSpot(room, slot, request.pos, request.point);
  player.notes.Of<ClawMachineTurn>().since = Time::Real();
  // Runs after both slots have changed, which covers getting on the carousel as well as leaving it
  // for another spot.
  TurnCarouselForRiders(room);
}

// A driver may gesture, but a passenger may not, nor anybody at a spot or in an interaction. Such
// requests are ignored without an answer.
void InRooms::Act(Room& room, Session& player, const CS_PacketRoomSnsActionReq& request) {
  auto& slot = SlotOf(room, player.usersn);
  if (request.action < 0 || request.action > kLastAction || slot.pos != POS_NONE || slot.driversn ||
      IsInteracting(room, player.usersn))
    return;
  slot.action = request.action;
  SendRateLimited(player, "act", [](Room& room, Session& player) {
    auto& slot = SlotOf(room, player.usersn);
    if (slot.pos != POS_NONE) return;
    // Sends the action the slot has now: if the player has walked on in the meantime, that is 0.
    room.Tell<CS_PacketRoomSnsActionRes>(
        [&](auto& push) { push.usersn = player.usersn, push.action = slot.action; });
  });
}

}  // namespace Server
