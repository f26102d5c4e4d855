#pragma once
// Who follows whom, and who has blocked whom. Whatever one player sends to another asks HasBlocked first.
#include "server/core/game_server.hpp"

namespace Server {

struct BeganToFollow {  // raised for the follower
  int usersn;
};

namespace Relations {
bool Follows(GameServer& server, int usersn, int other);
bool AreFriends(GameServer& server, int one, int other);  // each follows the other
bool HasBlocked(GameServer& server, int usersn, int other);
const std::vector<int>& Followed(GameServer& server, int usersn);
void Link(GameServer& server, int fan, int usersn);  // without a check, and nobody is told
bool Part(GameServer& server, int fan, int usersn);  // false when he did not follow

// Which of the things that wait for a player makes room for a later one: the oldest of a stranger. What comes
// from people whom she follows goes only when there is nothing else.
template <class List, class SenderOf>
auto FirstToGo(GameServer& server, int usersn, List& waiting, SenderOf senderOf) {
  auto found = std::ranges::find_if(
      waiting, [&](auto& one) { return !Follows(server, usersn, std::invoke(senderOf, *one)); });
  return found == waiting.end() ? waiting.begin() : found;
}
}  // namespace Relations

}  // namespace Server
