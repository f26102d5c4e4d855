#pragma once
// Who has won a round: one answer for pay, tasks and the ladder.
#include "server/rooms/rooms.hpp"

namespace Server {

enum class Outcome { Lost, Even, Won };

// For a dancer who stayed to the end; `all` are those who did. Teams compare their totals. Leaving during the
// music loses to those who stay, and without a rival nobody wins.
Outcome OutcomeOf(Room& room, const Qm::PacketRecord& record,
                  const std::vector<std::shared_ptr<Qm::PacketRecord>>& all);

}  // namespace Server
