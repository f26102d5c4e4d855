#pragma once
// The outcome of a round, for pay, tasks and the ladder alike.
#include "server/rooms/rooms.hpp"

namespace Server {

enum class Outcome { Lost, Even, Won };

// `record` is of a dancer who stayed to the end, `all` are the records of everyone who did. Teams compare
// their totals. Leaving during the music loses to those who stay, and without a rival nobody wins.
Outcome OutcomeOf(Room& room, const Qm::PacketRecord& record,
                  const std::vector<std::shared_ptr<Qm::PacketRecord>>& all);

}  // namespace Server
