#pragma once
#include "server/rooms/rooms.hpp"

namespace Server {

// A dancer who hit nothing still has misses. A player who gave up early, or was offline, has none.
bool WasDanced(const Qm::PacketRecord& record);

// Gives each dancer experience, gold and, with luck, a gift, and writes them into the records (best first).
void PayRewards(Room& room, const std::vector<std::shared_ptr<Qm::PacketRecord>>& records);

}  // namespace Server
