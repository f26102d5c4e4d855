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
}  // namespace Relations

}  // namespace Server
