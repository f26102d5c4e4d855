// Levels: the player's own, and those of charm, popularity and spending.
#include "client/config/rows/shops.hpp"
#include "server/player/levels.hpp"
#include "server/player/listener.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

// The shared path for charm, popularity and spending: the two member pointers choose which pair of
// fields in the base record grows, and `table` names the list with the size of each level. The
// return value is the level reached.
int GivePoints(GameServer& server, int usersn, RANK_TYPE ranking, const char* table,
               int PacketBaseInfo::* level, int PacketBaseInfo::* points, int more) {
  const Readings::Pause aside(server.catalogue.readings);
  auto& base = Players::Base(server, usersn);
  AddPoints(base.*level, base.*points, more, server.Rows<int>(table));
  // Listeners get the sum over all levels, not the points within the current one. With sizes 100
  // and 200, level 2 with 50 points is reported as 150.
  PlayerListener::Call(&PlayerHooks::gathers, server, ranking, usersn,
                       TotalPoints(server.Rows<int>(table), base.*level, base.*points));
  Players::SendPlayerValues(server, usersn);
  return base.*level;
}

}  // namespace

int Experience::Give(GameServer& server, int usersn, int points) {
  auto& base = Players::Base(server, usersn);
  auto& levels = server.Rows<PlayerLevelInfo>("playerlevellist");
  // The level table has rewards beside the sizes, so the sizes are copied into the plain list that
  // `AddPoints` and `TotalPoints` take.
  std::vector<int> sizes;
  for (auto& level : levels) sizes.push_back(level.exp);
  // Must be read before `AddPoints`, which changes `base.level` in place.
  const int before = base.level;
  // With sizes 100, 200 and 300, a player at level 1 with 90 points who gets 250 has 340: 100 fill
  // level 1, 200 fill level 2, and 40 remain in level 3.
  AddPoints(base.level, base.exp, points, sizes);
  PlayerListener::Call(&PlayerHooks::gathers, server, RANK_TYPE::RANK_TYPE_LEVEL, usersn,
                       TotalPoints(sizes, base.level, base.exp));
  // Each filled level pays its own row, and rows count from 0. Rising from 1 to 3 pays rows 0 and
  // 1; the row of level 3 waits until that level is filled.
  for (int filled = before, reached = base.level; filled < reached; ++filled) {
    auto& rewards = levels.at(static_cast<std::size_t>(filled - 1));
    Hearts::Give(server, usersn, rewards.heart);
    Wallet::Give(server, usersn, MONEYTYPE::GCASH, rewards.gcash);
    if (server.catalogue.Item(rewards.itemcode))
      Bag::Reward(server, usersn, rewards.itemcode, rewards.itemcnt);
  }
  Players::SendPlayerValues(server, usersn);
  // Also called with 0 when no level was gained, so hooks must look at the number.
  PlayerListener::Call(&PlayerHooks::rises, server, usersn, base.level - before);
  return base.level;
}

int Experience::GiveCharm(GameServer& server, int usersn, int points) {
  return GivePoints(server, usersn, RANK_TYPE::RANK_TYPE_CHARM, "charmlevellist", &PacketBaseInfo::charmlevel,
                    &PacketBaseInfo::charmexp, points);
}

int Experience::GivePopularity(GameServer& server, int usersn, int points) {
  return GivePoints(server, usersn, RANK_TYPE::RANK_TYPE_POPULAR, "popularlevellist",
                    &PacketBaseInfo::popularlevel, &PacketBaseInfo::popularexp, points);
}

int Experience::GiveSpendingPoints(GameServer& server, int usersn, int points) {
  return GivePoints(server, usersn, RANK_TYPE::RANK_TYPE_CONSUME, "consumelevellist",
                    &PacketBaseInfo::consumelevel, &PacketBaseInfo::consumeexp, points);
}

}  // namespace Server
