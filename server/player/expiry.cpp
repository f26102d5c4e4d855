#include "server/player/expiry.hpp"

#include "client/protocol/messages/account.hpp"
#include "server/player/looks.hpp"

namespace Server {

namespace {
struct Watched {
  std::int64_t until = UINT32_MAX;
};
}  // namespace

void Bag::WatchExpiry(Session& player) {
  auto& watched = player.notes.Of<Watched>().until;
  std::int64_t next = watched;
  for (auto& item : Items(player.server, player.usersn))
    if (item->expireddate) next = std::min<std::int64_t>(next, item->expireddate);
  if (std::exchange(watched, next) == next) return;
  player.After(static_cast<double>(next - Now() + 1), [](Session& player) {
    player.notes.Of<Watched>() = {};
    player.Send<Qm::CS_PacketUpdateBagRes>();  // the client asks for its record, and so the next watch begins
    Looks::Change(player);
  });
}

}  // namespace Server
