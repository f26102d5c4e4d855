// Who follows whom.
#include "client/protocol/messages/friends.hpp"

#include "server/rooms/lobby.hpp"
#include "server/social/friends_kept.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kMostFriends = 200;

// Builds one row for each followed player in the order they were followed, with the status as this
// player may see it.
void List(Session& player, const CS_PacketFriendListReq&, CS_PacketFriendListRes& answer) {
  for (int usersn : player.My<Kept::Friends>().follows) {
    auto& base = Players::Base(player.server, usersn);
    auto& info = *answer.info.emplace_back(std::make_shared<FriendInfo>());
    info.usersn = usersn;
    info.name = base.nick;
    info.level = base.level;
    info.gender = base.gender;
    info.headicon = base.icon;
    info.viplevel = base.vip;
    info.status = Lobby::StatusOf(player, usersn)->status;
  }
  // Taken from the rows just built, so the count and the list agree.
  answer.ifan_cnt = static_cast<int>(answer.info.size());
}

void Follow(Session& player, const CS_PacketFriendAddReq& request, CS_PacketFriendAddRes& answer) {
  answer.usersn = request.usersn;
  auto& follows = player.My<Kept::Friends>().follows;
  // One error covers both oneself and an unknown number.
  Require(request.usersn != player.usersn && Players::Exists(player.server, request.usersn),
          ERROR_SOCIAL_USER_NOEXIST);
  Require(!std::ranges::count(follows, request.usersn), ERROR_SOCIAL_FRIEND_ALREADY);
  // The 200th follow is accepted and the 201st refused.
  Require(follows.size() < kMostFriends, ERROR_SOCIAL_FRIEND_LIMIT);
  // Comes after all the checks, so a refused request leaves the list as it was.
  follows.push_back(request.usersn);
}

const Handlers kFriends{Answer(List), Answer(Follow)};

}  // namespace

}  // namespace Server
