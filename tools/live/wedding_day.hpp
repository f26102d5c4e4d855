#pragma once
#include "client/protocol/enums.hpp"
#include "tools/live/live_game.hpp"

// The steps to a wedding, for tests, benchmarks and the tour.
namespace WeddingDay {

void Engage(LiveGame& game, int partner);  // also gives money
void OpenGarden(LiveGame& game, Qm::ROOMKIND kind = Qm::ROOMKIND::ROOMKIND_WEDDING);
void CallGuests(LiveGame& game);  // fills the room with inhabitants
void Begin(LiveGame& game);       // until the ceremony starts; needs the partner in the room

}  // namespace WeddingDay
