// The inhabitants who spend their days on the square, whenever no feature needs them.
#include "client/protocol/messages/pets.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/player/players.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

struct Stop {
  std::shared_ptr<Message> request;
  float seconds;  // time to spend at this stop
};

Stop Walk(float x, float z, float seconds = 9) {
  auto request = Message::New<CS_PacketRoomWalkReq>();
  request->posx = x;
  request->posz = z;
  return {request, seconds};
}

Stop Sit(SOCIAL_ROOM_POS seat, int point, float seconds = 25) {
  auto request = Message::New<CS_PacketRoomEnterPosReq>();
  request->pos = seat;
  request->point = point;
  return {request, seconds};
}

Stop Act(int action, float seconds = 14) {
  auto request = Message::New<CS_PacketRoomSnsActionReq>();
  request->action = action;
  return {request, seconds};
}

constexpr auto kChair = SOCIAL_ROOM_POS::POS_CHAIR, kSwing = SOCIAL_ROOM_POS::POS_SWING,
               kHorse = SOCIAL_ROOM_POS::POS_HORSE, kDeck = SOCIAL_ROOM_POS::POS_DECK;
// Square::Act ignores numbers outside 0 to 99, and SendPlaceTo takes 0 as no action.
constexpr int kWave = 1, kClap = 2, kCheer = 4, kSing = 5, kBounce = 6, kPoint = 7, kSpin = 8, kShow = 9;

constexpr int kTurtle = 24001, kDog = 24011, kChick = 24021, kElephant = 24031, kPanda = 24041,
              kJelly = 24051, kFish = 24104;

// `stops` needs at least one walk: StartDay uses the last one found without a test, and
// ContinueDay divides by the number of stops.
struct Day {
  const char* who;
  std::vector<Stop> stops;  // repeated in this order
  // 0 for no pet, which makes CareForPet return at once.
  int pet = 0;
};

const Day kDays[] = {
    {"Mikuli",
     {Act(kWave, 8), Walk(0.9f, -3.7f), Act(kBounce, 24), Walk(-6.2f, -4.8f), Act(kWave), Walk(5.5f, -3.7f),
      Act(kPoint, 24)},
     kDog},
    {"Ravolo", {Act(kSing, 40), Walk(12.6f, -5.2f), Act(kClap), Walk(13.6f, -3.8f)}, kElephant},
    {"Solmi",
     {Act(kPoint, 30), Walk(6.4f, -4.9f), Act(kSpin, 24), Walk(6.4f, -8.0f), Act(kBounce, 24)},
     kChick},
    {"Darimo", {Walk(6.7f, -6.5f), Act(kCheer, 10), Sit(kChair, 8, 30), Walk(1.0f, -9.2f), Act(kPoint, 20)}},
    {"Theolo", {Sit(kChair, 6, 50), Walk(-0.6f, -7.4f), Act(kClap), Walk(9.2f, -5.0f)}},
    {"Noorli",
     {Walk(9.0f, -6.4f), Act(kWave, 10), Walk(15.6f, -6.2f), Act(kClap, 12), Walk(11.0f, -8.6f)},
     kTurtle},
    {"Kofimbo", {Act(kSpin, 26), Walk(5.4f, -9.2f), Act(kShow, 26), Walk(4.0f, -9.9f)}, kPanda},
    {"Linlu", {Sit(kSwing, 0, 60), Walk(-6.6f, -8.0f), Act(kWave, 8)}},
    {"Inolli", {Sit(kHorse, 1, 60), Walk(-11.4f, -6.6f), Act(kCheer, 10)}},
    {"Junjolo",
     {Walk(12.0f, -6.8f, 12), Walk(3.2f, -7.0f, 12), Walk(-7.0f, -6.4f, 12), Walk(-2.2f, -6.2f, 12)}},
    {"Zolimba", {Act(kShow, 40), Walk(3.2f, -5.4f), Act(kSpin, 24), Walk(2.0f, -7.4f)}, kJelly},
    {"Ottomi",
     {Walk(-8.4f, -6.2f, 12), Walk(-10.8f, -8.8f), Walk(-2.4f, -4.6f, 14), Walk(9.2f, -5.4f, 14),
      Walk(16.0f, -6.6f, 12)}},
    {"Pazzu", {Sit(kDeck, 1, 80), Walk(-18.4f, -6.4f), Act(kWave)}},
    {"Bombolu", {Sit(kChair, 1, 60), Walk(15.2f, -9.0f), Act(kCheer)}},
};

struct Routines {
  bool isAwake = false;
};

const CS_PacketRoomWalkReq* WalkRequestOf(const Stop& stop) {
  // Compares the addresses of the two member tables, so the cast below is made only when the
  // request really is a walk.
  const bool isWalk = &stop.request->Members() == &CS_PacketRoomWalkReq::Table();
  return isWalk ? static_cast<const CS_PacketRoomWalkReq*>(stop.request.get()) : nullptr;
}

// Takes the pet along, and feeds it if rounds made it hungry.
void CareForPet(Session& me, int pet) {
  constexpr int kHungryBelow = 40;
  auto& along = Players::Base(me.server, me.usersn).petinfo;
  if (!pet) return;
  // Feeding waits for a later stop: a pet that is given here is equipped first, and its `feed` is
  // looked at once `petinfo` exists.
  if (!along) {
    Bag::Give(me.server, me.usersn, pet, 1);
    me.Ask<CS_PacketPetEquipReq>(0, [](auto& request) { request.petuid = 1, request.equip = true; });
  } else if (along->feed < kHungryBelow) {
    Bag::Give(me.server, me.usersn, kFish, 1);
    me.Ask<CS_PacketPetFeedReq>(
        0, [](auto& request) { request.petuid = 1, request.itemcode = kFish, request.itemcnt = 1; });
  }
}

void GoToStop(Session& me, const Stop& stop) {
  // An inhabitant who is needed elsewhere misses this stop, while ContinueDay goes on counting;
  // the next stop they are free for brings them back to the square.
  if (!Inhabitants::IsFree(me)) return;
  if (!Square::Has(me)) Square::Arrive(me, true);
  auto* walk = WalkRequestOf(stop);
  if (!walk) return me.Ask(0, *stop.request);
  // Someone may stand there already, so the planned spot can shift sideways; seats and gestures
  // are sent unchanged.
  const auto spot = Square::NearestFreeSpot(me, {walk->posx, walk->posz});
  me.Ask<CS_PacketRoomWalkReq>(0, [&](auto& request) { request.posx = spot.x, request.posz = spot.z; });
}

// Each step and each feeding is a separate job: a failure does not end the day.
void ContinueDay(Session& me, const Day& day, std::size_t now) {
  // `now` keeps growing and wraps around the list: with 4 stops, 5 selects index 1. The jobs below
  // may hold references, as these point into `kDays`, which lives as long as the program.
  const Stop& stop = day.stops[now % day.stops.size()];
  me.After(0, [&day](Session& me) { CareForPet(me, day.pet); });
  me.After(0, [&stop](Session& me) { GoToStop(me, stop); });
  me.After(stop.seconds, [&day, now](Session& me) { ContinueDay(me, day, now + 1); });
}

// Places the inhabitant where the last walk of the day ends, and then at the first stop.
void StartDay(Session& me, const Day& day) {
  Square::Arrive(me, true);
  me.After(0, [&day](Session& me) { CareForPet(me, day.pet); });
  // The day repeats, so its last walk leads to where the first stop happens: Mikuli's first wave
  // is made near 5.5, -3.7. If the first stop is itself a walk, the second request moves them on.
  auto walk = std::find_if(day.stops.rbegin(), day.stops.rend(), WalkRequestOf);
  me.Ask(0, *walk->request);
  me.Ask(0, *day.stops[0].request);
}

void StartResidentsDays(GameServer& server) {
  for (auto& day : kDays)
    Inhabitants::Named(server, day.who).After(0, [&day](Session& me) { StartDay(me, day); });
}

// Starts the inhabitants' routines one after the other when the first player arrives.
void StartRoutines(Session& visitor, const Square::Arrived&) {
  // Arrivals of inhabitants raise the same event, from StartDay for instance, and must not wake
  // the routines. Their test comes first so that they leave `isAwake` unchanged.
  if (visitor.isInhabitant || std::exchange(visitor.server.notes.Of<Routines>().isAwake, true)) return;
  constexpr double kFirst = 2, kApart = 0.7;
  // The starts are at 2, 2.7, 3.4 seconds and so on, so that the inhabitants do not all move at
  // once.
  for (double seconds = kFirst; auto& day : kDays) {
    Inhabitants::Named(visitor.server, day.who).After(seconds, [&day](Session& me) {
      // Begins with index 1, since StartDay has already asked for stop 0.
      ContinueDay(me, day, 1);
    });
    seconds += kApart;
  }
}

const Handlers kResidents{OnServerStart(StartResidentsDays), When(StartRoutines)};

}  // namespace

}  // namespace Server
