#pragma once
// Players as the lists show them: who they are, where they can be found, and how they stand to the asker.
#include "client/protocol/records/friends.hpp"
#include "engine/base/math.hpp"
#include "server/core/game_server.hpp"

namespace Server {

struct Whereabouts {             // a note of a session
  std::optional<Vector2> place;  // of an inhabitant: seen from whoever asks
};

namespace FriendLists {
constexpr std::size_t kMostFriends = 200;
// The town's people live round everybody, wherever a device is.
std::optional<Vector2> PlaceOf(Session& asker, Session& other);
std::shared_ptr<Qm::FriendInfo> Entry(Session& asker, int usersn);
// One page of many players; the first is 0.
std::vector<std::shared_ptr<Qm::FriendInfo>> Page(Session& asker, const std::vector<int>& players, int page);
}  // namespace FriendLists

}  // namespace Server
