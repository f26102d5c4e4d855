#pragma once
// Who has won a round: one answer for pay, tasks and the ladder.
#include "server/rooms/rooms.hpp"

namespace Server {

enum class Outcome { Lost, Even, Won };

// Of one who has stayed to the end, among all who have. A team wins by its sum. Whoever goes while the music
// plays has lost to those who stay, and one who had no rival has not won.
Outcome OutcomeOf(Room& room, const Qm::PacketRecord& record,
                  const std::vector<std::shared_ptr<Qm::PacketRecord>>& all);

}  // namespace Server
