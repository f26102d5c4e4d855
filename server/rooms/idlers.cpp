#include "server/rooms/idlers.hpp"

#include "client/protocol/messages/chat.hpp"
#include "server/player/mail_if_disconnected.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

// Seconds until an unready dancer has to watch: at first, and after coming back to dance.
struct IdleLimits {
  double patience, secondChance;
  bool isMasterAPlayer;  // true if a player is master: then touches can count as activity
};
constexpr IdleLimits kInhabitantHosts{30, 10, false}, kPlayerHosts{90, 30, true};

// Seconds a silent master may keep ready dancers waiting. Clients prompt the master only in a full room.
constexpr double kFull = 90, kAmongFew = 120, kBeforeFirstRound = 300;  // friends may still be on their way

// A dancer's waiting times. Kept until the next round, even while watching or outside, so that standing up
// does not reset them.
struct WaitingTimes {
  double idle = 0, ready = 0;  // seconds
  bool isReady = false;
  bool hasChangedSides = false;  // changed team since the previous check: counts as not ready
  bool hasBeenTold = false;
};
struct LastActivity {
  double touched = 0, heard = 0;  // times of the latest known touch, and of the ping that reported it
};
struct IdleState {
  std::map<int, WaitingTimes> waits;      // by player
  std::map<int, LastActivity> presences;  // by player
  double changed = 0;                     // time of the latest start or end of a round
  bool hasDanced = false;
  int host = 0;
  double hostKeepsWaiting = 0;  // seconds
};
IdleState& IdleStateOf(Room& room) { return room.notes.Of<IdleState>(); }

const IdleLimits& LimitsOf(Room& room) {
  return Inhabitants::Has(room.server, room.info.mastersn) ? kInhabitantHosts : kPlayerHosts;
}

std::vector<int> FindIdleDancers(Room& room, bool areOthersReady) {
  const IdleLimits& limits = LimitsOf(room);
  std::vector<int> idle;
  for (auto& [usersn, wait] : IdleStateOf(room).waits) {
    const bool mayBeBusy = limits.isMasterAPlayer && !areOthersReady;
    const double silence = mayBeBusy ? Idlers::SecondsSilent(room, usersn, wait.idle) : wait.idle;
    if (room.IsDancer(usersn) && !wait.isReady && silence >= limits.patience) idle.push_back(usersn);
  }
  return idle;
}

// True if the master has touched the screen since the dancer became idle; else both may be away.
bool DoesHostWaitFor(Room& room, int usersn) {
  constexpr double kMeanwhile = 10;  // seconds; earlier touches do not count: both may have arrived together
  IdleState& floor = IdleStateOf(room);
  return Time::Real() - floor.presences[room.info.mastersn].touched < floor.waits[usersn].idle - kMeanwhile;
}

// Returns false if the player had to leave the room, since all places of watchers are taken.
bool MoveOrKick(Room& room, int usersn) {
  const int slot = room.SlotOf(usersn);
  const auto place = room.FreeWatcherSlot();
  if (place)
    Rooms::Move(room, slot, *place, true);
  else
    Rooms::Kick(room, slot);
  return place.has_value();
}

void MoveToWatchers(Room& room, int usersn) {
  const bool stays = MoveOrKick(room, usersn);
  WaitingTimes& wait = IdleStateOf(room).waits[usersn];
  const IdleLimits& limits = LimitsOf(room);
  if (limits.isMasterAPlayer) {
    wait.idle = limits.patience - limits.secondChance;
    return;  // no chat line in a player's name
  }
  if (std::exchange(wait.hasBeenTold, true)) return;
  wait.idle -= limits.secondChance;
  if (!stays) return;
  room.server.FindPlayer(room.info.mastersn)->Ask<CS_PacketChatRoomReq>(0, [&](auto& request) {
    request.content =
        room.server.catalogue.Text("server_talk_idler", Players::Base(room.server, usersn).nick);
  });
}

void ReplaceSilentHost(Room& room, double seconds) {
  IdleState& floor = IdleStateOf(room);
  const int host = room.info.mastersn;
  if (std::exchange(floor.host, host) != host) floor.hostKeepsWaiting = 0;
  const auto dancers = room.DancerSlots();
  const bool isWaitedFor = room.AllAreReady() && !Inhabitants::Has(room.server, host) &&
                           std::ranges::count_if(dancers, [&](int slot) {
                             return !Inhabitants::Has(room.server, room.PlayerIn(slot));
                           }) > 1;
  floor.hostKeepsWaiting = isWaitedFor ? floor.hostKeepsWaiting + seconds : 0;
  const double patience = std::ssize(dancers) == kDancerSlots ? kFull
                          : floor.hasDanced                   ? kAmongFew
                                                              : kBeforeFirstRound;
  if (Idlers::SecondsSilent(room, host, floor.hostKeepsWaiting) >= patience) MoveOrKick(room, host);
}

void ResetWaits(Room& room) {
  IdleState& floor = IdleStateOf(room);
  floor.waits.clear();
  floor.changed = Time::Real();
  floor.hasDanced |= !room.IsWaiting();
}

void NoteArrival(Room& room, Session& player) { Idlers::NoteTouch(room, player.usersn); }

void NotePing(Session& player, const SignOfLife& ping) {
  if (Room* room = Rooms::Of(player); room && ping.untouched)
    Idlers::NoteTouch(*room, player.usersn, *ping.untouched);
}

const Handlers kPresence{When(NotePing)};
const RoomListener kIdlers{{.entered = NoteArrival, .changesState = ResetWaits}};

}  // namespace

void Idlers::NoteTouch(Room& room, int usersn, double secondsAgo) {
  IdleStateOf(room).presences[usersn] = {Time::Real() - secondsAgo, Time::Real()};
}

double Idlers::SecondsSilent(Room& room, int usersn, double wait) {
  IdleState& floor = IdleStateOf(room);
  const auto& [touched, heard] = floor.presences[usersn];
  const double silence = std::min(wait, Time::Real() - std::max(floor.changed, touched));
  const double unheard = Time::Real() - heard;
  return std::max(silence - unheard, std::min(silence, unheard));
}

void Idlers::NoteTeamChange(Room& room, int usersn) {
  IdleStateOf(room).waits[usersn].hasChangedSides = true;
}

bool Idlers::MoveIdleDancers(Room& room, double seconds) {
  ReplaceSilentHost(room, seconds);
  const IdleLimits& limits = LimitsOf(room);
  bool isWaitedFor = false;  // a dancer has been ready for `limits.patience` seconds
  for (int slot : room.DancerSlots()) {
    if (Inhabitants::Has(room.server, room.PlayerIn(slot))) continue;
    const auto& dancer = *room.slots[slot];
    WaitingTimes& wait = IdleStateOf(room).waits[room.PlayerIn(slot)];
    if (dancer.ismaster) {  // the master need not get ready; the wait begins when another is master
      wait = {};
      continue;
    }
    wait.isReady = dancer.ready && !std::exchange(wait.hasChangedSides, false);
    (wait.isReady ? wait.ready : wait.idle) += seconds;
    isWaitedFor |= wait.isReady && wait.ready >= limits.patience;
  }
  auto idle = isWaitedFor || limits.isMasterAPlayer ? FindIdleDancers(room, isWaitedFor) : std::vector<int>();
  if (!isWaitedFor) std::erase_if(idle, [&](int usersn) { return !DoesHostWaitFor(room, usersn); });
  for (int usersn : idle) MoveToWatchers(room, usersn);
  return !idle.empty();
}

void Idlers::FreeUpSeatFor(Room& room, Session& player) {
  const GENDER gender = Players::Base(room.server, player.usersn).gender;
  for (int usersn : FindIdleDancers(room, false))
    if (room.MayDance(player.usersn) || Players::Base(room.server, usersn).gender == gender)
      return MoveToWatchers(room, usersn);
}

}  // namespace Server
