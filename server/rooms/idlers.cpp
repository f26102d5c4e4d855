#include "server/rooms/idlers.hpp"

#include "client/protocol/messages/chat.hpp"

namespace Server {

using namespace Qm;

namespace {

// Seconds. A host's own game asks him only when all seats are taken.
constexpr double kPatience = 30, kSecondChance = 10, kHostsPatience = 90, kHostsPatienceAmongFew = 300;

// Of somebody among the dancers. It is kept until the next round, also while he watches or is outside: else
// he would only have to stand up for a moment.
struct Wait {
  double idle = 0, ready = 0;  // seconds
  bool isReady = false;
  bool hasChangedSides = false;  // that keeps the others waiting, too
  bool hasBeenTold = false;
};
struct People {
  std::map<int, Wait> waits;
};

struct Host {
  int usersn = 0;
  double acted = 0;      // when
  double waitedFor = 0;  // seconds: all others are ready
};
Host& HostOf(Room& room) {
  Host& host = room.notes.Of<Host>();
  if (host.usersn != room.info.mastersn) host = {room.info.mastersn, Time::Real()};
  return host;
}

bool IsInhabitant(GameServer& server, int usersn) {
  Session* one = server.FindPlayer(usersn);
  return one && one->isInhabitant;
}

std::vector<int> Idle(Room& room) {
  std::vector<int> idle;
  for (auto& [usersn, wait] : room.notes.Of<People>().waits)
    if (room.Dances(usersn) && !wait.isReady && wait.idle >= kPatience) idle.push_back(usersn);
  return idle;
}

void LetWatch(Room& room, int usersn) {
  const bool isTowns = IsInhabitant(room.server, room.info.mastersn);
  if (!isTowns && (!room.password.empty() || Idlers::HostsSilence(room) < kHostsPatience)) return;
  const auto place = room.FreeWatcherSlot();
  if (!place) return Rooms::PutOut(room, room.SlotOf(usersn));
  Rooms::Move(room, room.SlotOf(usersn), *place);
  Wait& wait = room.notes.Of<People>().waits[usersn];
  if (std::exchange(wait.hasBeenTold, true)) return;
  wait.idle -= kSecondChance;
  if (!isTowns) return;  // nobody speaks in a person's name
  room.server.FindPlayer(room.info.mastersn)->Ask<CS_PacketChatRoomReq>(0, [&](auto& request) {
    request.content =
        room.server.catalogue.Text("server_talk_idler", Players::Base(room.server, usersn).nick);
  });
}

// A host's own game asks him, and starts by itself when he is silent. One that sleeps, or that says what it
// likes, leaves the others sitting there, and whoever joins any room comes there first.
void RelieveHost(Room& room, double seconds) {
  Host& host = HostOf(room);
  const auto dancers = room.Dancers();
  const bool isWaitedFor = room.password.empty() && !room.FreeSeat() && room.AllAreReady() &&
                           room.TeamsAreFair() && !IsInhabitant(room.server, room.info.mastersn) &&
                           std::ranges::count_if(dancers, [&](int slot) {
                             return !IsInhabitant(room.server, room.PlayerIn(slot));
                           }) > 1;
  host.waitedFor = isWaitedFor ? host.waitedFor + seconds : 0;
  const double patience = std::ssize(dancers) == kDancerSlots ? kHostsPatience : kHostsPatienceAmongFew;
  if (std::min(host.waitedFor, Idlers::HostsSilence(room)) < patience) return;
  const int slot = room.SlotOf(room.info.mastersn);
  if (const auto place = room.FreeWatcherSlot())
    Rooms::Move(room, slot, *place);
  else
    Rooms::PutOut(room, slot);
}

void BeginAnew(Room& room) {
  room.notes.Of<People>().waits.clear();
  Idlers::HostActs(room);
}

const RoomListener kIdlers{{.changesState = BeginAnew}};

}  // namespace

double Idlers::HostsSilence(Room& room) { return Time::Real() - HostOf(room).acted; }
void Idlers::HostActs(Room& room) { HostOf(room).acted = Time::Real(); }

void Idlers::ChangesSides(Room& room, int usersn) {
  room.notes.Of<People>().waits[usersn].hasChangedSides = true;
}

bool Idlers::LookAt(Room& room, double seconds) {
  RelieveHost(room, seconds);
  bool isWaitedFor = false;
  for (int slot : room.Dancers()) {
    if (IsInhabitant(room.server, room.PlayerIn(slot))) continue;
    const auto& dancer = *room.slots[slot];
    Wait& wait = room.notes.Of<People>().waits[room.PlayerIn(slot)];
    if (dancer.ismaster) {  // he need not get ready, and has all his time once he is host no more
      wait = {};
      continue;
    }
    wait.isReady = dancer.ready && !std::exchange(wait.hasChangedSides, false);
    (wait.isReady ? wait.ready : wait.idle) += seconds;
    isWaitedFor |= wait.isReady && wait.ready >= kPatience;
  }
  const auto idle = isWaitedFor ? Idle(room) : std::vector<int>();
  for (int usersn : idle) LetWatch(room, usersn);
  return !idle.empty();
}

void Idlers::MakeWay(Room& room, Session& player) {
  const GENDER gender = Players::Base(room.server, player.usersn).gender;
  for (int usersn : Idle(room))
    if (room.MayDance(player.usersn) || Players::Base(room.server, usersn).gender == gender)
      return LetWatch(room, usersn);
}

}  // namespace Server
