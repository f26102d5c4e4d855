#pragma once
// Players as the lists show them: who they are, where they are, and their relation to the asker.
#include "client/protocol/records/friends.hpp"
#include "engine/base/math.hpp"
#include "server/core/game_server.hpp"

namespace Server {

struct Whereabouts {             // session state
  std::optional<Vector2> place;  // inhabitants: relative to the asker
};

namespace FriendLists {
constexpr std::size_t kMostFriends = 200;
// Inhabitants live around each player, wherever the device is.
std::optional<Vector2> PositionOf(Session& asker, Session& other);
std::shared_ptr<Qm::FriendInfo> Entry(Session& asker, int usersn);
// One page of many players; the first is 0.
std::vector<std::shared_ptr<Qm::FriendInfo>> Page(Session& asker, const std::vector<int>& players, int page);
}  // namespace FriendLists

}  // namespace Server
