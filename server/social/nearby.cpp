// Stores where players' devices are, and lists the nearest online players.
#include "client/protocol/distance.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/friends.hpp"
#include "server/core/damaged_record.hpp"
#include "server/player/players.hpp"
#include "server/player/relations.hpp"
#include "server/social/friend_lists.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr float kStepsInADegree = 100;  // rounds places to about a kilometre, to hide addresses

void StorePosition(Session& player, const CS_PacketSetPosReq& request) {
  // Written as a negated range check because NaN fails both comparisons and is thus rejected too.
  // A rejected request leaves the stored place as it was.
  if (!(std::abs(request.pos_x) <= 180 && std::abs(request.pos_y) <= 90)) return;
  // For example, 12.3456 becomes 1234.56, rounds to 1235 and is stored as 12.35.
  player.notes.Of<Whereabouts>().place =
      glm::round(Vector2(request.pos_x, request.pos_y) * kStepsInADegree) / kStepsInADegree;
}

void ListNearby(Session& player, const CS_PacketNearbyListReq& request, CS_PacketNearbyListRes& answer) {
  auto& server = player.server;
  const Vector2 here = player.notes.Of<Whereabouts>().place.value_or(kTownCentre);
  // A multimap, because rounded places can put several players at the same distance; a map would
  // keep only one of them.
  std::multimap<double, int> byDistance;  // players whose place is unknown come last
  for (Session* other : server.Players())
    SkipIfDamaged(server, [&] {
      // Whoever has blocked the asker is left out; a block by the asker is not checked here.
      if (other == &player || !Players::Exists(server, other->usersn) ||
          Relations::HasBlocked(server, other->usersn, player.usersn))
        return;
      const auto there = FriendLists::PositionOf(player, *other);
      // Infinity sorts after any real distance, so a player without a place still gets listed.
      byDistance.emplace(there ? MetresBetween(here, *there) : std::numeric_limits<double>::infinity(),
                         other->usersn);
    });
  std::vector<int> nearest;
  for (auto [metres, usersn] : byDistance) nearest.push_back(usersn);
  answer.pageNo = request.pageNo;
  answer.info = FriendLists::Page(player, nearest, request.pageNo);
}

const Handlers kNearby{On<CS_PacketSetPosReq>(StorePosition), Answer(ListNearby)};

}  // namespace

}  // namespace Server
