#pragma once
#include "server/rooms/rooms.hpp"

namespace Server {

// False for players who gave up early or were offline: they have neither hits nor misses.
bool WasDanced(const Qm::PacketRecord& record);

// Gives each dancer experience, gold and, with luck, a gift, and writes them into the records (best first).
void PayRewards(Room& room, const std::vector<std::shared_ptr<Qm::PacketRecord>>& records);

}  // namespace Server
