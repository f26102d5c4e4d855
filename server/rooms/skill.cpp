#include "server/rooms/skill.hpp"

#include "server/core/damaged_record.hpp"
#include "server/player/players.hpp"
#include "server/rooms/ladder/ladder_kept.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

// Ranks inhabitants by level, with a bonus for sharing recordings. Within each group of five, the ranks
// rotate every season.
double Skill(Session& inhabitant) {
  constexpr int kSharingBonus = 20, kGroup = 5;  // bonus in levels; size of a group
  auto& server = inhabitant.server;
  std::vector<std::pair<int, Session*>> order;  // the best first
  for (Session* one : Inhabitants::All(server)) {
    int worth = 0;
    SkipIfDamaged(server, [&] {
      auto& base = Players::Base(server, one->usersn);
      worth = base.level + (base.medias ? kSharingBonus : 0);
    });
    order.emplace_back(worth, one);
  }
  std::ranges::stable_sort(order, std::greater(), &std::pair<int, Session*>::first);
  const int season = server.store.Get<Kept::Ladder>().season, last = static_cast<int>(order.size()) - 1;
  const int place = static_cast<int>(
      std::ranges::find(order, &inhabitant, &std::pair<int, Session*>::second) - order.begin());
  const int first = place - place % kGroup, turning = std::min(kGroup, last + 1 - first);
  return 1 - static_cast<double>(first + (place + season) % turning) / std::max(last, 1);
}

}  // namespace Server
