// Advances the newcomer's guide after the first finished round.
#include "client/protocol/guide_units.hpp"
#include "server/player/guide.hpp"
#include "server/rooms/regulars.hpp"
#include "server/rooms/rewards.hpp"
#include "server/rooms/rooms.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

namespace {

// Giving up cancels a solo round. In company the round still ends, so check that this player danced.
void FinishFirstShow(Room& room, std::vector<std::shared_ptr<Qm::PacketRecord>>& records) {
  for (auto& record : records) {
    if (Inhabitants::Has(room.server, record->usersn)) continue;
    if ((records.size() == 1 || WasDanced(*record)) &&
        FinishGuideUnit(room.server, record->usersn, GuideUnits::kFirstShow))
      Regulars::StopFilling(room);
  }
}

const RoomListener kRounds{{.roundEnds = FinishFirstShow}};

}  // namespace

}  // namespace Server
