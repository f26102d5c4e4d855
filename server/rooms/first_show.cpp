// Who has danced or sung a round to its end is a newcomer no more: the guide goes on.
#include "client/protocol/guide_units.hpp"
#include "server/player/guide.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

namespace {

void Note(Room& room, std::vector<std::shared_ptr<Qm::PacketRecord>>& records) {
  for (auto& record : records) FinishGuideUnit(room.server, record->usersn, GuideUnits::kFirstShow);
}

const RoomListener kFirstShow{{.roundEnds = Note}};

}  // namespace

}  // namespace Server
