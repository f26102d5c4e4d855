#pragma once
// What a player has paid counts once it cannot come back: diamonds for riches, tasks and badges, and goods as
// a purchase. Wallet::Pay counts at once.
#include "server/player/players.hpp"

namespace Server::Spending {

// As Wallet::Pay, for goods: each is a purchase, unless it is free.
void Buy(Session& player, Qm::MONEYTYPE money, std::int64_t price, Qm::ret_error_code tooLittle);
void CountPurchase(GameServer& server, int usersn);

// What may come back is only held, until it is returned by Wallet::Give, or counted here. Others may bring
// that about, so a damaged record costs its owner the count, and nobody anything else.
void Hold(Session& player, Qm::MONEYTYPE money, std::int64_t amount, Qm::ret_error_code tooLittle);
void Count(GameServer& server, int usersn, Qm::MONEYTYPE money, std::int64_t amount);

}  // namespace Server::Spending
