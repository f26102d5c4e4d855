#pragma once
#include "server/shop/till.hpp"

namespace Server::Gifts {

constexpr std::size_t kLongestWords = 60;

// Refuses when one player may not give these goods to the other, with these words.
void Check(Session& giver, int receiver, const Till::Bill& bill, const std::string& words);
// What has been paid. It is a present like any other.
void Post(Session& giver, int receiver, const Till::Bill& bill, const std::string& words,
          Qm::NOTE_TYPE type = Qm::NOTE_TYPE::NOTE_TYPE_SEND);
// What an inhabitant would pay for somebody: for sale, without diamonds, and for so much gold at most.
std::optional<Till::Bill> Modest(GameServer& server, const Qm::ShopBatch& goods, int mostGold);

}  // namespace Server::Gifts
