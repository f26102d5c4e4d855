#pragma once
#include "server/rooms/rooms.hpp"

namespace Server {

// False for players who gave up early or were offline: they have neither hits nor misses.
bool WasDanced(const Qm::PacketRecord& record);

// Writes each dancer's experience, gold and, with luck, a gift into the records (best first). Pays them out
// only if a player has danced, not just inhabitants.
void PayRewards(Room& room, const std::vector<std::shared_ptr<Qm::PacketRecord>>& records);

}  // namespace Server
