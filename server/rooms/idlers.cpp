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

void BeginAnew(Room& room) { room.notes.Of<People>().waits.clear(); }

const RoomListener kIdlers{{.changesState = BeginAnew}};

}  // namespace

bool Idlers::LookAt(Room& room, double seconds) {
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
