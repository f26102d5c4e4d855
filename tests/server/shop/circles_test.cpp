// Tests that turning money into items and back never yields a profit.
#include <fstream>

#include "client/config/rows/catalogue.hpp"
#include "client/config/rows/draws.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/config/rows/shops.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/player/prices.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;

// The first two are the codes under which money appears among items, while `kCoupon` is compared
// with an item's subtype, not with its code.
constexpr int kGold = 700001, kDiamonds = 700000, kCoupon = 304;
constexpr int kCheapestRing = 28001, kForTheCouple = 27105, kForAHelper = 27106;
constexpr int kZodiac = 1, kLottery = 2, kGuild = 3;  // shop types in the table "exchangeshop"

// All amounts are in gold; a diamond counts at its best exchange rate.
struct Economy : Hall {
  struct Trade {
    std::string what;
    double costs, brings;
  };

  // Takes the highest rate, since a player would pick it: 1200 gold for 10 diamonds beats 100 for
  // 1 and makes a diamond worth 120. The cast keeps the fraction.
  Economy() {
    server.Do([&] {
      for (auto& row : server.Rows<BuyMoneyInfo>("buymoney"))
        diamond = std::max(diamond, static_cast<double>(row.gcash) / row.mcash);
    });
  }
  // Every currency but diamonds passes through as if it were gold, so callers must leave out what
  // has no such value.
  double PriceInGold(MONEYTYPE money, double amount) {
    return money == MONEYTYPE::MCASH ? amount * diamond : amount;
  }
  // The purse is read after the item has been given, so that only the sale itself shows in the
  // difference. A refused sale brings 0.
  double Sell(int code) {
    int gold = 0;
    auto purse = [&] { return Players::Base(server, ada.usersn).gcash; };
    server.Do([&] {
      Bag::Give(server, ada.usersn, code, server.catalogue.Item(code)->isTimed ? Bag::kForEver : 1);
      gold = purse();
    });
    ada.Ask<CS_PacketItemSellRes, CS_PacketItemSellReq>([&](auto& request) { request.itemcode = {code}; });
    server.Do([&] { gold = purse() - gold; });
    return gold;
  }
  // Returns the most gold that an item can bring; random results count as their average.
  double Worth(int code, int count) {
    if (code == kGold) return count;
    if (code == kDiamonds) return count * diamond;
    const auto thing = server.catalogue.Item(code);
    if (!thing || (thing->isTimed && count != Bag::kForEver)) return 0;  // timed items cannot be sold
    auto [known, isNew] = worth.try_emplace(code);
    // The entry already exists with 0 while its contents are being valued, so a box that contains
    // itself ends the recursion instead of repeating it for ever.
    if (isNew) {
      double inside = thing->subType == kCoupon ? thing->value * diamond : 0;
      for (std::size_t i = 0; i < thing->subItems.size(); ++i)
        inside += Worth(thing->subItems[i], thing->subItemNums[i]);
      // Such an item yields `value` of its contents at random: one out of four that are worth 1000
      // together counts as 250.
      if (thing->type == static_cast<int>(BIGTYPE::BIGTYPE_RANDOM))
        inside *= static_cast<double>(thing->value) / static_cast<double>(thing->subItems.size());
      // It takes `value` fragments to make the whole, so with 10 of them each is worth a tenth.
      if (thing->type == static_cast<int>(BIGTYPE::BIGTYPE_FRAG)) inside /= thing->value;
      // The owner may open the item or sell it, so the better way counts.
      worth[code] = std::max(inside, Sell(code));
    }
    // The map holds the worth of a single piece; a count below one, as a mark for permanent items
    // may be, still means one piece.
    return worth[code] * std::max(count, 1);
  }
  // Hands out a copy, so that callers can loop over it outside `server.Do` while `Worth` enters
  // the server again to sell things.
  template <class Row>
  std::vector<Row> Rows(const std::string& table) {
    std::vector<Row> rows;
    server.Do([&] { rows = server.Rows<Row>(table); });
    return rows;
  }
  // The player chooses what to exchange, so the best row counts, not the average: 3 pieces worth
  // 200 each for 60 points make 10 gold per point.
  double WorthOfPoint(int shop) {
    double most = 0;
    for (auto& row : Rows<ExchangeShopInfo>("exchangeshop"))
      if (row.type == shop) most = std::max(most, Worth(row.cid, row.cnt) / row.fragcnt);
    return most;
  }
  // Averages by weight. Rows without an item are blanks that add only weight: a prize worth 1000
  // with weight 1 beside a blank with weight 3 gives 250. Without any weight the result is NaN,
  // which fails the comparison in the test.
  double WorthOfDraw(int reels) {
    double sum = 0, weights = 0;
    for (auto& prize : Rows<DrawPrize>("drawprize")) {
      if (prize.reels != reels) continue;
      weights += prize.weight;
      if (prize.itemcode) sum += prize.weight * Worth(prize.itemcode, prize.itemcnt);
    }
    return sum / weights;
  }

  double diamond = 0;
  std::map<int, double> worth;
};

TEST_F(Economy, NoPurchaseReturnsMoreThanItCosts) {
  std::vector<Trade> trades;
  std::map<int, double> cheapest;
  // Records the trade and keeps the lowest price per piece: after 10 pieces for 500, a single one
  // for 60 leaves it at 50.
  auto buy = [&](int code, int count, double price) {
    trades.push_back({server.catalogue.Item(code)->name, price, Worth(code, count)});
    const double each = price / std::max(count, 1);
    cheapest[code] = std::min(cheapest.try_emplace(code, each).first->second, each);
  };
  std::ifstream file(server.options.content + "/catalogue.bytes");
  const std::string bytes(std::istreambuf_iterator<char>(file), {});
  const auto catalogue = Message::Read<Qm::Catalogue>(bytes);
  for (auto& offer : catalogue->offers)
    buy(offer->item, offer->times, PriceInGold(static_cast<MONEYTYPE>(offer->costType), offer->cost));
  for (auto& row : Rows<ShenmiShopDetail>("shenmishop"))
    if (row.moneytype != MONEYTYPE::DCASH)
      buy(row.itemcode, row.itemcnt, PriceInGold(row.moneytype, row.moneycost));
  // Must follow the loops above: the price of a fragment is the cheapest seen there, and `at`
  // throws if it was never on sale.
  for (auto& row : Rows<ExchangeShopInfo>("exchangeshop"))
    if (row.type == kZodiac) buy(row.cid, row.cnt, row.fragcnt * cheapest.at(row.fragid));

  auto value = [&](const char* name) { return server.catalogue.Value(name); };
  constexpr int kBatch = 5;
  // The price covers five draws and also brings points, which count at the best exchange in the
  // lottery's shop.
  trades.push_back({"the lottery", value("LOTTERY_COST5") * diamond,
                    kBatch * WorthOfDraw(0) + value("LOTTERY_POINT5") * WorthOfPoint(kLottery)});
  trades.push_back({"the reels for gold", double(value("REELS_GOLD")), WorthOfDraw(1)});
  trades.push_back({"the reels for diamonds", value("REELS_DIAMONDS") * diamond, WorthOfDraw(2)});
  for (auto& row : Rows<ContributeReturn>("contributereturn"))
    trades.push_back({"a gift to the guild", PriceInGold(row.moneytype, row.cash),
                      row.playercontribute * WorthOfPoint(kGuild)});

  constexpr int kHelpers = 5;  // wedding helpers, beside the couple
  // The costs use the cheapest ring, the case in which a profit is most likely. Each of the couple
  // and each helper receives one present.
  trades.push_back({"a first wedding",
                    value("EXPRESSING_COST") + cheapest.at(kCheapestRing) + value("MARRIAGE_ROOM_COST_N"),
                    2 * Worth(kForTheCouple, 1) + kHelpers * Worth(kForAHelper, 1)});

  for (auto& trade : trades) EXPECT_LE(trade.brings, trade.costs) << trade.what;
}

TEST_F(Economy, MysteryOffersHaveTheDiscountThatTheyShow) {
  for (auto& row : Rows<ShenmiShopDetail>("shenmishop")) {
    const bool isTimed = server.catalogue.Item(row.itemcode)->isTimed;
    const auto offer = isTimed ? Prices::OfferForDays(server, row.itemcode, row.itemcnt)
                               : server.catalogue.OfferOf(row.itemcode);
    if (!offer || offer->costType != static_cast<int>(row.moneytype)) continue;
    // For timed items `itemcnt` means days and the offer already covers them all; otherwise it is
    // the price of one piece. Three pieces at 100 are 300 in full, so a price of 240 must show as
    // 80, the percentage still to pay.
    const int full = offer->cost * (isTimed ? 1 : row.itemcnt);
    EXPECT_NEAR(100.0 * row.moneycost / full, row.discount, 1) << row.name;
  }
}

}  // namespace
