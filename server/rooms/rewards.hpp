#pragma once
#include "server/rooms/rooms.hpp"

namespace Server {

// Who danced and hit nothing has missed notes. Who gave up before the music, or stood by without a line, has
// none.
bool WasDanced(const Qm::PacketRecord& record);

// Gives each dancer experience, gold and, with luck, a gift, and writes them into the records (best first).
void PayRewards(Room& room, const std::vector<std::shared_ptr<Qm::PacketRecord>>& records);

}  // namespace Server
