#pragma once
#include "server/shop/till.hpp"

namespace Server::Gifts {

constexpr std::size_t kLongestWords = 60;

// Refuses if `giver` may not send these goods, or `words`, to `receiver`.
void Check(Session& giver, int receiver, const Till::Bill& bill, const std::string& words);
// Sends paid goods, which count as a present if a real player gives them.
void Post(Session& giver, int receiver, const Till::Bill& bill, const std::string& words,
          Qm::NOTE_TYPE type = Qm::NOTE_TYPE::NOTE_TYPE_SEND);
// Returns the bill if the goods are for sale, without diamonds, and for at most `mostGold`.
std::optional<Till::Bill> AffordableBill(GameServer& server, const Qm::ShopBatch& goods, int mostGold);

}  // namespace Server::Gifts
