#pragma once
// Followers and blocked players. Check HasBlocked before sending anything between players.
#include "server/core/game_server.hpp"
#include "server/core/listener.hpp"

namespace Server {

struct BeganToFollow {  // raised for the follower
  int usersn;
};

struct RelationHooks {
  void (*parted)(GameServer&, int one, int other) = nullptr;  // `one` and `other` may be offline
};
using RelationListener = Listener<RelationHooks>;

namespace Relations {
bool Follows(GameServer& server, int usersn, int other);
bool HasBlocked(GameServer& server, int usersn, int other);
const std::vector<int>& Followed(GameServer& server, int usersn);
void AddFollower(GameServer& server, int fan, int usersn);  // no checks, no notification
bool Unfollow(GameServer& server, int fan, int usersn);     // false if not following
void UnfollowBoth(GameServer& server, int one, int other);  // neither follows the other any more

// True if a popup of kind `with` from `sender` may interrupt the player. Strangers at one address share a
// limit, since they may be a crowd.
bool MayInterrupt(GameServer& server, int usersn, int sender, const std::string& with);

// Returns which waiting item to drop for a new one, by sender: the oldest from strangers, from the address
// with most items, so that a crowd of accounts displaces only its own. Items from known players go last.
std::size_t PickToDrop(GameServer& server, const std::vector<int>& senders,
                       const std::function<bool(int sender)>& isKnown);

// Returns which of a player's `waiting` items to drop. Followed players count as known.
template <class List, class SenderOf>
auto PickToDrop(GameServer& server, int usersn, List& waiting, SenderOf senderOf) {
  std::vector<int> senders;
  for (auto& one : waiting) senders.push_back(std::invoke(senderOf, *one));
  auto isKnown = [&](int sender) { return Follows(server, usersn, sender); };
  return waiting.begin() + static_cast<std::ptrdiff_t>(PickToDrop(server, senders, isKnown));
}
}  // namespace Relations

}  // namespace Server
