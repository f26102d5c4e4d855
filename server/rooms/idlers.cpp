#include "server/rooms/idlers.hpp"

#include "client/protocol/messages/chat.hpp"

namespace Server {

using namespace Qm;

namespace {

struct Stay {
  double since = Time::Real();       // among the dancers, or from the last round on
  double readySince = Time::Real();  // of one who is ready
};
struct People {
  std::map<int, Stay> dancers;
};

bool IsLong(double since) { return Time::Real() - since >= Idlers::kPatience; }

bool IsInhabitant(GameServer& server, int usersn) {
  Session* one = server.FindPlayer(usersn);
  return one && one->isInhabitant;
}

std::vector<int> Idle(Room& room) {
  std::vector<int> idle;
  for (auto& [usersn, stay] : room.notes.Of<People>().dancers)
    if (room.Dances(usersn) && !room.slots[room.SlotOf(usersn)]->ready && IsLong(stay.since))
      idle.push_back(usersn);
  return idle;
}

void LetWatch(Room& room, int usersn) {
  Session* host = room.server.FindPlayer(room.info.mastersn);
  if (!host || !host->isInhabitant) return;  // a person decides for himself
  const auto place = room.FreeWatcherSlot();
  if (!place) return Rooms::PutOut(room, room.SlotOf(usersn));
  Rooms::Move(room, room.SlotOf(usersn), *place);
  host->Ask<CS_PacketChatRoomReq>(0, [&](auto& request) {
    request.content =
        room.server.catalogue.Text("server_talk_idler", Players::Base(room.server, usersn).nick);
  });
}

void BeginAnew(Room& room) { room.notes.Of<People>().dancers.clear(); }

const RoomListener kIdlers{{.changesState = BeginAnew}};

}  // namespace

void Idlers::LookAt(Room& room) {
  std::map<int, Stay> now;
  auto& before = room.notes.Of<People>().dancers;
  bool isWaitedFor = false;
  for (int slot : room.Dancers()) {
    const int usersn = room.PlayerIn(slot);
    if (IsInhabitant(room.server, usersn)) continue;
    Stay& stay = now[usersn] = before[usersn];
    if (!room.slots[slot]->ready) stay.readySince = Time::Real();
    isWaitedFor |= IsLong(stay.readySince);
  }
  before = std::move(now);
  if (!isWaitedFor) return;
  for (int usersn : Idle(room)) LetWatch(room, usersn);
}

void Idlers::MakeWay(Room& room) {
  if (const auto idle = Idle(room); !idle.empty()) LetWatch(room, idle.front());
}

}  // namespace Server
