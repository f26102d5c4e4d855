// Party coins, for the party shop: any dance with others earns them.
#include "server/player/players.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

namespace {

constexpr int kCoinsForEachOther = 2;

void EarnCoins(Room& room, std::vector<std::shared_ptr<Qm::PacketRecord>>& records) {
  const auto others = std::ranges::count_if(records, [](auto& each) { return each->score > 0; }) - 1;
  for (auto& record : records)
    if (others > 0 && record->score > 0)
      Wallet::Give(room.server, record->usersn, Qm::MONEYTYPE::DCASH, others * kCoinsForEachOther);
}

const RoomListener kParties{{.roundEnds = EarnCoins}};

}  // namespace

}  // namespace Server
