#pragma once
// Counts final payments: diamonds towards riches, tasks and badges, and goods as purchases. Wallet::Pay
// counts at once.
#include "server/player/players.hpp"

namespace Server::Spending {

// Like Wallet::Pay, for goods: also counts a purchase, unless free.
void Buy(Session& player, Qm::MONEYTYPE money, std::int64_t price, Qm::ret_error_code tooLittle);
void CountPurchase(GameServer& server, int usersn);

// Takes a payment that may still be refunded: Wallet::Give returns it, or Count counts it once it is final.
// Count may run in another player's job, so it skips damaged records.
void PayRefundable(Session& player, Qm::MONEYTYPE money, std::int64_t amount, Qm::ret_error_code tooLittle);
void Count(GameServer& server, int usersn, Qm::MONEYTYPE money, std::int64_t amount);

}  // namespace Server::Spending
