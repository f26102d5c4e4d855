#pragma once
#include "client/protocol/enums.hpp"
#include "tools/live/live_game.hpp"

// The way to a wedding, for tests and measurements that begin there.
namespace WeddingDay {

void Engage(LiveGame& game, int partner);  // Juno, and a ring
void OpenGarden(LiveGame& game, Qm::ROOMKIND kind = Qm::ROOMKIND::ROOMKIND_WEDDING);
void CallGuests(LiveGame& game);  // as many of the town as find a place
void Begin(LiveGame& game);       // up to the first word; the partner has to be there

}  // namespace WeddingDay
