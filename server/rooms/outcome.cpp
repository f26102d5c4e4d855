#include "server/rooms/outcome.hpp"

#include <ranges>

namespace Server {

using namespace Qm;

namespace {

struct Sides {
  std::set<int> atStart;
};

// Returns a number for the slot's team, or for a single dancer.
int SideIn(Room& room, int slot) {
  const TEAMIDX team = room.slots[slot]->teamidx;
  return team == TEAMIDX::TEAM_SINGLE ? room.PlayerIn(slot) : -static_cast<int>(team);
}

// Notes who takes part once all have loaded: dancers who leave during loading are no rivals.
void NoteSides(Room& room) {
  auto& sides = room.notes.Of<Sides>().atStart = {};
  if (room.info.state != FIELD_STATE::FIELD_STATE_START) return;
  for (int slot : room.DancerSlots()) sides.insert(SideIn(room, slot));
}

void UpdateSides(Room& room, int) {
  if (room.info.state == FIELD_STATE::FIELD_STATE_START) NoteSides(room);
}

const RoomListener kRivals{{.left = UpdateSides, .changesState = NoteSides}};

}  // namespace

Outcome OutcomeOf(Room& room, const PacketRecord& record,
                  const std::vector<std::shared_ptr<PacketRecord>>& all) {
  constexpr int kGone = -1;  // less than any score
  std::map<int, int> scores;
  for (int side : room.notes.Of<Sides>().atStart) scores[side] = kGone;
  for (auto& each : all) {
    int& score = scores.try_emplace(SideIn(room, each->slot), kGone).first->second;
    score = std::max(score, 0) + each->score;
  }
  const int own = scores.extract(SideIn(room, record.slot)).mapped();
  if (scores.empty()) return Outcome::Even;
  const int best = std::ranges::max(scores | std::views::values);
  return own > best ? Outcome::Won : own == best ? Outcome::Even : Outcome::Lost;
}

}  // namespace Server
