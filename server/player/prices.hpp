#pragma once
// Shop prices.
#include "server/core/game_server.hpp"

namespace Server::Prices {

// Returns the shop's shortest offer of at least `days`, which may be Bag::kForEver; empty without one.
Maybe<const Qm::CatalogueOffer> OfferForDays(GameServer& server, int code, int days);

// Refuses if the price changed since the player saw it. A negative `shown` accepts any price.
inline void RequireShown(int shown, std::int64_t cost) {
  Require(shown < 0 || shown == cost, Qm::ret_error_code::ERROR_SHOP_BUY_UNKNOWN);
}

}  // namespace Server::Prices
