#pragma once
#include "server/pay/pay_kept.hpp"
#include "server/player/players.hpp"

namespace Server::Vip {

// Call after a payment: adds `price` to the VIP total. If `product` is a month card, prolongs it.
void CountPayment(Session& player, const std::string& product, int price);

}  // namespace Server::Vip
