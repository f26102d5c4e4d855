#include "server/rooms/idlers.hpp"

#include "client/protocol/messages/chat.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr double kPatience = 30, kSecondChance = 10;  // seconds

// Of somebody among the dancers. It is kept until the next round, also while he watches or is outside: else
// he would only have to stand up for a moment.
struct Wait {
  double idle = 0, ready = 0;  // seconds
  bool isReady = false;
  TEAMIDX team{};
  bool hasBeenTold = false;
};
struct People {
  std::map<int, Wait> waits;
};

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
  Session* host = room.server.FindPlayer(room.info.mastersn);
  if (!host || !host->isInhabitant) return;  // a person decides for himself
  const auto place = room.FreeWatcherSlot();
  if (!place) return Rooms::PutOut(room, room.SlotOf(usersn));
  Rooms::Move(room, room.SlotOf(usersn), *place);
  Wait& wait = room.notes.Of<People>().waits[usersn];
  if (std::exchange(wait.hasBeenTold, true)) return;
  wait.idle -= kSecondChance;
  host->Ask<CS_PacketChatRoomReq>(0, [&](auto& request) {
    request.content =
        room.server.catalogue.Text("server_talk_idler", Players::Base(room.server, usersn).nick);
  });
}

// A host's own game asks him, and starts by itself when he is silent. One that sleeps, or that says what it
// likes, leaves the others sitting there, and whoever joins any room comes there first.
void RelieveHost(Room& room, double seconds) {
  constexpr double kHostsPatience = 90, kAmongFew = 300;  // his game asks him only when all seats are taken
  double& silence = room.notes.Of<Idlers::HostsSilence>().seconds;
  const auto dancers = room.Dancers();
  const bool isWaitedFor = room.password.empty() && !room.FreeSeat() && room.AllAreReady() &&
                           room.TeamsAreFair() && !IsInhabitant(room.server, room.info.mastersn) &&
                           std::ranges::count_if(dancers, [&](int slot) {
                             return !IsInhabitant(room.server, room.PlayerIn(slot));
                           }) > 1;
  silence = isWaitedFor ? silence + seconds : 0;
  if (silence < (std::ssize(dancers) == kDancerSlots ? kHostsPatience : kAmongFew)) return;
  silence = 0;
  const int slot = room.SlotOf(room.info.mastersn);
  if (const auto place = room.FreeWatcherSlot())
    Rooms::Move(room, slot, *place);
  else
    Rooms::PutOut(room, slot);
}

void BeginAnew(Room& room) { room.notes.Of<People>().waits.clear(); }

const RoomListener kIdlers{{.changesState = BeginAnew}};

}  // namespace

void Idlers::HostActs(Room& room) { room.notes.Of<Idlers::HostsSilence>().seconds = 0; }

bool Idlers::LookAt(Room& room, double seconds) {
  RelieveHost(room, seconds);
  bool isWaitedFor = false;
  for (int slot : room.Dancers()) {
    if (IsInhabitant(room.server, room.PlayerIn(slot))) continue;
    const auto& dancer = *room.slots[slot];
    Wait& wait = room.notes.Of<People>().waits[room.PlayerIn(slot)];
    // Who changes sides keeps the others waiting, too.
    const bool isOnHisSide = std::exchange(wait.team, dancer.teamidx) == dancer.teamidx;
    wait.isReady = dancer.ready && isOnHisSide;
    (wait.isReady ? wait.ready : wait.idle) += seconds;
    isWaitedFor |= wait.isReady && wait.ready >= kPatience;
  }
  const auto idle = isWaitedFor ? Idle(room) : std::vector<int>();
  for (int usersn : idle) LetWatch(room, usersn);
  return !idle.empty();
}

void Idlers::MakeWay(Room& room) {
  if (const auto idle = Idle(room); !idle.empty()) LetWatch(room, idle.front());
}

}  // namespace Server
