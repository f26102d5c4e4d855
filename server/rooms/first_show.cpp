// Who has danced or sung a round to its end is a newcomer no more: the guide goes on.
#include "client/protocol/guide_units.hpp"
#include "server/player/guide.hpp"
#include "server/rooms/regulars.hpp"
#include "server/rooms/rewards.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

namespace {

// Who is alone has been there to the end. In company the round also ends for one who has given it up.
void Note(Room& room, std::vector<std::shared_ptr<Qm::PacketRecord>>& records) {
  for (auto& record : records) {
    const Session* dancer = room.server.FindPlayer(record->usersn);
    if (dancer && dancer->isInhabitant) continue;
    if ((records.size() == 1 || WasDanced(*record)) &&
        FinishGuideUnit(room.server, record->usersn, GuideUnits::kFirstShow))
      Regulars::StayAway(room);
  }
}

const RoomListener kRounds{{.roundEnds = Note}};

}  // namespace

}  // namespace Server
