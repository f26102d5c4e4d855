#pragma once
// Who follows whom, and who has blocked whom. Whatever one player sends to another asks HasBlocked first.
#include "client/protocol/records/friends.hpp"
#include "engine/base/math.hpp"
#include "server/core/game_server.hpp"

namespace Server {

struct BeganToFollow {  // raised for the follower
  int usersn;
};

struct Whereabouts {  // a note of a session
  std::optional<Vector2> place;
};

namespace Relations {
bool Follows(GameServer& server, int usersn, int other);
bool AreFriends(GameServer& server, int one, int other);  // each follows the other
bool HasBlocked(GameServer& server, int usersn, int other);
void Link(GameServer& server, int fan, int usersn);  // without a check, and nobody is told
const std::vector<int>& Followed(GameServer& server, int usersn);
std::shared_ptr<Qm::FriendInfo> Entry(Session& asker, int usersn);  // as the asker's lists show him
// One page of many players; the first is 0.
std::vector<std::shared_ptr<Qm::FriendInfo>> Page(Session& asker, const std::vector<int>& players, int page);
}  // namespace Relations

}  // namespace Server
