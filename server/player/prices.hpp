#pragma once
// What things cost in the shop.
#include "server/core/game_server.hpp"

namespace Server::Prices {

// The shortest of the shop's leases that lasts so many days, Bag::kForEver among them. None: the shop has
// none.
Maybe<const Qm::CatalogueOffer> ForDays(GameServer& server, int code, int days);

// What is paid is what the player was shown. Others may have changed it since; who does not say agrees.
inline void RequireShown(int shown, std::int64_t cost) {
  Require(shown < 0 || shown == cost, Qm::ret_error_code::ERROR_SHOP_BUY_UNKNOWN);
}

}  // namespace Server::Prices
