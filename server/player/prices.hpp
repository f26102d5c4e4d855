#pragma once
// What things cost in the shop.
#include "server/core/game_server.hpp"

namespace Server::Prices {

// The shortest of the shop's leases that lasts so many days, Bag::kForEver among them. None: the shop has
// none.
const Qm::CatalogueOffer* ForDays(GameServer& server, int code, int days);

}  // namespace Server::Prices
