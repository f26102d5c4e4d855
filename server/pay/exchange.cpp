// Sells gold and hearts for diamonds. Each purchase of a day costs what the table's next, or last, row says.
#include "client/config/rows/shops.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "server/core/days.hpp"
#include "server/draws/draws.hpp"
#include "server/pay/pay_kept.hpp"
#include "server/player/players.hpp"
#include "server/player/prices.hpp"
#include "server/player/spending.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr auto kTooFewDiamonds = static_cast<ret_error_code>(8303);

// Returns the stored record itself, so callers change the real counts. SetToToday is true when the
// stored day was another one, and then both counts start again at 0.
Kept::DailyPurchases& PurchasesToday(Session& player) {
  auto& bought = player.My<Kept::DailyPurchases>();
  if (SetToToday(bought.day)) bought.gold = bought.hearts = 0;
  return bought;
}

template <class Row>
const Row& PayForNextPurchase(Session& player, const char* table, int& purchases, int shownPrice) {
  auto& rows = player.server.Rows<Row>(table);
  // The count before this purchase picks the row, and the last row repeats. With 3 rows, counts 0,
  // 1 and 2 pick rows 0, 1 and 2, and count 5 picks row 2 again. The caller's counter goes up in
  // the same step.
  auto& row = rows.at(std::min<std::size_t>(purchases++, rows.size() - 1));
  Prices::RequireShown(shownPrice, row.mcash);
  Spending::Buy(player, MONEYTYPE::MCASH, row.mcash, kTooFewDiamonds);
  return row;
}

void DescribeDailyPurchases(Session& player, const CS_PacketDailyInfoReq&, CS_PacketDailyInfoRes& answer) {
  answer.buymoney = PurchasesToday(player).gold;
  answer.buyheart = PurchasesToday(player).hearts;
  answer.freelottery = Draws::FreeLotteriesLeft(player);
}

void BuyGold(Session& player, const CS_PacketBuyMoneyReq& request, CS_PacketBuyMoneyRes&) {
  auto& row =
      PayForNextPurchase<BuyMoneyInfo>(player, "buymoney", PurchasesToday(player).gold, request.price);
  Wallet::Give(player.server, player.usersn, MONEYTYPE::GCASH, row.gcash);
}

void BuyHearts(Session& player, const CS_PacketBuyHeartReq& request, CS_PacketBuyHeartRes&) {
  // The payment is an argument of Hearts::Give, so it runs first; if it throws, no hearts are
  // given.
  Hearts::Give(
      player.server, player.usersn,
      PayForNextPurchase<BuyTiliInfo>(player, "buytili", PurchasesToday(player).hearts, request.price).tili);
}

const Handlers kExchange{Answer(DescribeDailyPurchases), Answer(BuyGold), Answer(BuyHearts)};

}  // namespace

}  // namespace Server
