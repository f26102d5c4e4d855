#pragma once
// Who follows whom, and who has blocked whom. Whatever one player sends to another asks HasBlocked first.
#include "server/core/game_server.hpp"
#include "server/core/listener.hpp"

namespace Server {

struct BeganToFollow {  // raised for the follower
  int usersn;
};

struct RelationHooks {
  void (*parted)(GameServer&, int one, int other) = nullptr;  // either may be away
};
using RelationListener = Listener<RelationHooks>;

namespace Relations {
bool Follows(GameServer& server, int usersn, int other);
bool HasBlocked(GameServer& server, int usersn, int other);
const std::vector<int>& Followed(GameServer& server, int usersn);
void Link(GameServer& server, int fan, int usersn);      // without a check, and nobody is told
bool Unfollow(GameServer& server, int fan, int usersn);  // false when he did not follow
void Part(GameServer& server, int one, int other);       // neither follows the other any longer

// Whether such a thing of the sender's may come up by itself on a player's screen, whatever she is doing.
// Strangers may be a crowd, so those of one address are counted together.
bool MayInterrupt(GameServer& server, int usersn, int sender, const std::string& with);

// Which of the things that wait, by their senders, makes room for a later one: the oldest of a stranger, of
// those whose address most of it comes from. So a crowd of accounts pushes out its own. What comes from
// people who are known goes only when there is nothing else.
std::size_t FirstToGo(GameServer& server, const std::vector<int>& senders,
                      const std::function<bool(int sender)>& isKnown);

// Likewise, of what waits for a player, who knows whom she follows.
template <class List, class SenderOf>
auto FirstToGo(GameServer& server, int usersn, List& waiting, SenderOf senderOf) {
  std::vector<int> senders;
  for (auto& one : waiting) senders.push_back(std::invoke(senderOf, *one));
  auto isKnown = [&](int sender) { return Follows(server, usersn, sender); };
  return waiting.begin() + static_cast<std::ptrdiff_t>(FirstToGo(server, senders, isKnown));
}
}  // namespace Relations

}  // namespace Server
