// Who follows whom.
#include "client/protocol/messages/friends.hpp"

#include "server/player/players.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

void Follow(Session& player, const CS_PacketFriendAddReq& request, CS_PacketFriendAddRes& answer) {
  answer.usersn = request.usersn;
  auto& follows = player.My<Kept::Friends>().follows;
  Require(!std::ranges::count(follows, request.usersn), ERROR_SOCIAL_FRIEND_ALREADY);
  follows.push_back(Players::Base(player.server, request.usersn).usersn);
  Tell<CS_PacketFriendAddNoticeRes>(player.server, request.usersn, [&](auto& push) {
    push.usersn = player.usersn;
    push.nick = Players::Base(player.server, player.usersn).nick;
  });
}

void FollowBack(Session& me, const CS_PacketFriendAddNoticeRes& push) {
  me.Ask<CS_PacketFriendAddReq>(3, [&](auto& request) { request.usersn = push.usersn; });
}

const Handlers kFriends{Answer(Follow), Hears(FollowBack)};

}  // namespace

}  // namespace Server
