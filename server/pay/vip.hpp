#pragma once
#include "server/pay/pay_kept.hpp"
#include "server/player/players.hpp"

namespace Server::Vip {

// After a payment: its price counts towards the next level, and a month card runs on.
void Count(Session& player, const std::string& product, int price);

}  // namespace Server::Vip
