#pragma once
// Players' entries in lists: who they are, where they are, and their relation to the asker.
#include "client/protocol/records/friends.hpp"
#include "engine/base/math.hpp"
#include "server/core/game_server.hpp"

namespace Server {

struct Whereabouts {             // session state
  std::optional<Vector2> place;  // longitude and latitude; for inhabitants, relative to the asker
};

namespace FriendLists {
constexpr std::size_t kMostFriends = 200;
// Returns where a player's device is. Inhabitants live around each asker, wherever that is.
std::optional<Vector2> PositionOf(Session& asker, Session& other);
std::shared_ptr<Qm::FriendInfo> Entry(Session& asker, int usersn);
// Returns one page of the players' entries; the first page is 0.
std::vector<std::shared_ptr<Qm::FriendInfo>> Page(Session& asker, const std::vector<int>& players, int page);
}  // namespace FriendLists

}  // namespace Server
