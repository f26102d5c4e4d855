/*
 * Keeps two-sided follow links in the stored Friends records: the fan's `follows` and the followed
 * player's `fans` mirror each other, so a change to one must be made to the other. Unlink and
 * AddFollower do both, then copy the list sizes into the base records of the two players. The
 * parting hook runs after the links are gone, so its listeners see the new state. The lists also
 * decide who counts as a stranger when popups are limited and waiting items dropped.
 */
#include "server/player/relations.hpp"

#include "server/core/days.hpp"
#include "server/core/rate_limits.hpp"
#include "server/player/players.hpp"
#include "server/player/relations_kept.hpp"

namespace Server {

namespace {

Kept::Friends& Of(GameServer& server, int usersn) { return server.store.Get<Kept::Friends>(usersn); }

void UpdateCounts(GameServer& server, int usersn) {
  auto& base = Players::Base(server, usersn);
  base.myfan_cnt = static_cast<int>(Of(server, usersn).fans.size());
  base.ifan_cnt = static_cast<int>(Of(server, usersn).follows.size());
}

void TellOfParting(GameServer& server, int one, int other) {
  RelationListener::CallGuarded("who hears that two have parted", &RelationHooks::parted, server, one, other);
}

// The `follows` list decides: if `usersn` is not in it, nothing is changed or recounted. Callers
// use the result to tell listeners about real partings only.
bool Unlink(GameServer& server, int fan, int usersn) {
  if (!std::erase(Of(server, fan).follows, usersn)) return false;
  std::erase(Of(server, usersn).fans, fan);
  UpdateCounts(server, fan);
  UpdateCounts(server, usersn);
  return true;
}

}  // namespace

bool Relations::Follows(GameServer& server, int usersn, int other) {
  return std::ranges::count(Followed(server, usersn), other);
}

bool Relations::HasBlocked(GameServer& server, int usersn, int other) {
  return std::ranges::count(Of(server, usersn).blocked, other);
}

const std::vector<int>& Relations::Followed(GameServer& server, int usersn) {
  return Of(server, usersn).follows;
}

// New fans go to the front, new follows to the back. A second call for the same pair would enter
// both twice and raise the counts, so callers check Follows first.
void Relations::AddFollower(GameServer& server, int fan, int usersn) {
  Of(server, fan).follows.push_back(usersn);
  auto& fans = Of(server, usersn).fans;
  fans.insert(fans.begin(), fan);
  UpdateCounts(server, fan);
  UpdateCounts(server, usersn);
}

bool Relations::Unfollow(GameServer& server, int fan, int usersn) {
  if (!Unlink(server, fan, usersn)) return false;
  TellOfParting(server, fan, usersn);
  return true;
}

void Relations::UnfollowBoth(GameServer& server, int one, int other) {
  // Both calls sit outside the condition below because `||` would skip the second after a success,
  // leaving one direction linked. Listeners hear once, even if both followed.
  const bool followed = Unlink(server, one, other), wasFollowed = Unlink(server, other, one);
  if (followed || wasFollowed) TellOfParting(server, one, other);
}

bool Relations::MayInterrupt(GameServer& server, int usersn, int sender, const std::string& with) {
  constexpr int kTimes = 3;
  const Session* player = server.FindPlayer(usersn);
  // The order matters: `||` stops at the first true, so inhabitants and followed senders use up
  // none of the strangers' limit.
  return (player && player->isInhabitant) || Follows(server, usersn, sender) ||
         server.notes.Of<RateLimits>().Take(
             Format("{0} from {1} to {2}", with, server.accounts.LastAddressOf(sender), usersn), kTimes,
             kMinute);
}

std::size_t Relations::PickToDrop(GameServer& server, const std::vector<int>& senders,
                                  const std::function<bool(int)>& isKnown) {
  std::vector<std::string> homes;
  std::map<std::string, int> crowds;
  for (int sender : senders) {
    // An empty home marks a known sender. The entry is still added, so that positions in `homes`
    // match those in `senders`.
    homes.push_back(isKnown(sender) ? "" : server.accounts.LastAddressOf(sender));
    if (!homes.back().empty()) ++crowds[homes.back()];
  }
  // Ties go to the earlier item. With strangers' homes A, B, B, A, C, both A and B have 2, so
  // index 0 is picked; with A, B, B it is index 1.
  const auto isFirst = [&](auto& home) {
    return !home.empty() &&
           std::ranges::all_of(crowds, [&](auto& crowd) { return crowd.second <= crowds[home]; });
  };
  const auto first = std::ranges::find_if(homes, isFirst);
  // If no home qualifies, as when all senders are known, the first item goes. An empty list gives
  // 0 too, which is no valid index, so callers need at least one item.
  return first == homes.end() ? 0 : static_cast<std::size_t>(first - homes.begin());
}

}  // namespace Server
