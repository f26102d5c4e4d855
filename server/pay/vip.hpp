#pragma once
#include "server/pay/pay_kept.hpp"
#include "server/player/players.hpp"

namespace Server::Vip {

// Call after a payment: adds `price` to the VIP total, and prolongs a month card.
void CountPayment(Session& player, const std::string& product, int price);

}  // namespace Server::Vip
