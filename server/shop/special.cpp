// Other shops: the mystery, party and zodiac shops, which draw their offers per player and day, and the shop
// for lottery points.
#include <random>

#include "client/config/rows/shops.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/days.hpp"
#include "server/player/prices.hpp"
#include "server/player/spending.hpp"
#include "server/shop/special_kept.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Limits the mystery and party shops together. The zodiac shop has no such limit, only a rising
// price.
constexpr int kRedrawsADay = 5;
constexpr int kZodiacKind = 1, kLotteryKind = 2;  // row types in "exchangeshop"
// Counts per shelf, so a draw for the mystery and party shops together holds up to 16 offers.
constexpr std::size_t kOnShow = 8;

using Weights = std::vector<std::pair<int, int>>;  // offer, weight
using Shelves = std::vector<Weights>;              // each shelf is drawn separately

// Draws offers. The same player, day and number of redraws give the same ones.
void Draw(Session& player, Kept::Draw& draw, const Shelves& shelves) {
  // The day and the number of redraws must be set before the draw, as they seed it. One generator
  // runs through the shelves in turn, so what a shelf shows can also depend on those before it.
  std::seed_seq seed{player.usersn, draw.day, draw.redraws};
  std::mt19937 chance(seed);
  for (Weights left : shelves) {
    // Works on a copy of the shelf. Once offers without weight are gone, the sum below is above 0
    // while any offer is left, which the modulo needs.
    std::erase_if(left, [](auto& each) { return each.second <= 0; });
    for (std::size_t shown = 0; shown < kOnShow && !left.empty(); ++shown) {
      int sum = 0;
      for (auto [offer, weight] : left) sum += weight;
      int point = static_cast<int>(chance() % static_cast<unsigned>(sum));
      // Walks along the weights until the point falls below 0. With weights 5, 3 and 2, a point of
      // 6 becomes 1, then -2, so the second offer is drawn; its chance is about 3 in 10.
      const auto drawn = std::ranges::find_if(left, [&](auto& each) { return (point -= each.second) < 0; });
      draw.offers.push_back(drawn->first);
      left.erase(drawn);
    }
  }
}

// True if the client shows offers from before a new day or a redraw.
bool ShowsOldOffers(const std::vector<int>& offers, const std::vector<int>& shown) {
  // A client that names no offers passes. Order counts too, so the lists must stay as they were
  // drawn.
  return !shown.empty() && shown != offers;
}

Kept::Draw& TodaysDraw(Session& player, std::shared_ptr<Kept::Draw>& draw, const Shelves& shelves) {
  if (draw && draw->day == DayOf(Now())) return *draw;
  // Replaces the whole record when there is none or its day is over, which also drops the old
  // purchases and the number of redraws.
  draw = std::make_shared<Kept::Draw>();
  draw->day = DayOf(Now());
  Draw(player, *draw, shelves);
  return *draw;
}

void GiveBought(Session& player, int code, int count, ret_error_code full) {
  Require(!Till::OwnsOrExpects(player.server, player.usersn, code), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  Bag::Give(player.server, player.usersn, code, count, full);
}

// The mystery shop, and the party shop: the latter sells for party coins.

Shelves MysteryShelves(GameServer& server) {
  Weights mystery, party;
  for (auto& row : server.Rows<ShenmiShopDetail>("shenmishop"))
    (row.moneytype == MONEYTYPE::DCASH ? party : mystery).emplace_back(row.pid, row.probability);
  // The order is part of the draw: swapping the shelves would change what the same seed gives.
  return {mystery, party};
}

Kept::Draw& MysteryDraw(Session& player) {
  return TodaysDraw(player, player.My<Kept::SpecialShops>().mystery, MysteryShelves(player.server));
}

void ListMystery(Session& player, const CS_PacketMysteryShopInfoReq&, CS_PacketMysteryShopInfoRes& answer) {
  auto& draw = MysteryDraw(player);
  answer.remaintimes = kRedrawsADay - draw.redraws;
  answer.gcash = player.server.catalogue.Value("REFRESH_COST");
  answer.pid = draw.offers;
  // Runs parallel to pid: 1 for an offer already bought, 0 for one still to be had.
  for (int offer : draw.offers) answer.bought.push_back(std::ranges::count(draw.bought, offer));
}

std::vector<int> OffersOnShelf(const Weights& shelf, std::vector<int> offers) {
  std::erase_if(offers,
                [&](int offer) { return !std::ranges::count(shelf, offer, &Weights::value_type::first); });
  return offers;
}

// Redraws only the shop whose offers the request names, or both if it names none.
void RedrawMystery(Session& player, const CS_PacketMysteryShopRefreshReq& request,
                   CS_PacketMysteryShopRefreshRes& answer) {
  auto& draw = MysteryDraw(player);
  answer.nextgcash = player.server.catalogue.Value("REFRESH_COST");
  // Built aside and stored only after the checks and the payment, so a refusal leaves the current
  // draw as it is.
  Kept::Draw anew;
  anew.day = draw.day;
  anew.redraws = draw.redraws + 1;
  std::vector<int> replaced;
  for (auto& shelf : MysteryShelves(player.server)) {
    const bool isRedrawn = request.pid.empty() || !OffersOnShelf(shelf, request.pid).empty();
    // A shelf that is not redrawn keeps its offers and purchases. A redrawn one loses its
    // purchases, and its old offers are gathered to compare with what the client shows.
    std::ranges::copy(OffersOnShelf(shelf, draw.offers),
                      std::back_inserter(isRedrawn ? replaced : anew.offers));
    if (isRedrawn)
      Draw(player, anew, Shelves{shelf});
    else
      std::ranges::copy(OffersOnShelf(shelf, draw.bought), std::back_inserter(anew.bought));
  }
  // The player meant to replace offers that are already gone, so nothing is redrawn or charged.
  if (ShowsOldOffers(replaced, request.pid)) return;
  Require(draw.redraws < kRedrawsADay, ERROR_MYSTERY_SHOP_REFRESH_NOTIMES);
  Wallet::Pay(player, MONEYTYPE::GCASH, answer.nextgcash, ERROR_MYSTERY_SHOP_REFRESH_NOMONEY);
  draw = anew;
}

void BuyMystery(Session& player, const CS_PacketMysteryShopBuyReq& request,
                CS_PacketMysteryShopBuyRes& answer) {
  answer.pid = request.pid;
  auto& draw = MysteryDraw(player);
  auto& rows = player.server.Rows<ShenmiShopDetail>("shenmishop");
  const auto row = std::ranges::find(rows, request.pid, &ShenmiShopDetail::pid);
  // An offer sells once per draw. After a redraw of its shelf it may come up again.
  Require(row != rows.end() && std::ranges::count(draw.offers, row->pid) &&
              !std::ranges::count(draw.bought, row->pid),
          ERROR_SHOP_BUY_ZHEKOU_OUTOFSALE);
  draw.bought.push_back(row->pid);
  GiveBought(player, row->itemcode, row->itemcnt, ERROR_MYSTERY_SHOP_BUY_BAGFULL);
  Spending::Buy(player, row->moneytype, row->moneycost, ERROR_MYSTERY_SHOP_BUY_NOMONEY);
}

// The zodiac shop

const ExchangeShopInfo& RowOnSale(Session& player, int kind, int id) {
  auto& rows = player.server.Rows<ExchangeShopInfo>("exchangeshop");
  const auto row = std::ranges::find(rows, id, &ExchangeShopInfo::shopid);
  // Checking the kind keeps a lottery row out of the zodiac shop, and the reverse. MayCharge is
  // asked here, before either caller takes fragments or points.
  Require(row != rows.end() && row->type == kind && row->sale, ERROR_ITEM_EXCHANGE_NOSALE);
  Require(player.server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  return *row;
}

Shelves ZodiacShelf(GameServer& server) {
  Weights weights;
  for (auto& row : server.Rows<ExchangeShopInfo>("exchangeshop"))
    if (row.type == kZodiacKind && row.sale) weights.emplace_back(row.shopid, row.probability);
  return {weights};
}

Kept::Draw& ZodiacDraw(Session& player) {
  return TodaysDraw(player, player.My<Kept::SpecialShops>().zodiac, ZodiacShelf(player.server));
}

int ZodiacRedrawCost(Session& player) {  // rises with each redraw today
  // With a step of 10, the third redraw of the day costs 10 * (2 + 1) = 30.
  return player.server.catalogue.Value("ZODIAC_REDRAW_STEP") * (ZodiacDraw(player).redraws + 1);
}

void ListZodiac(Session& player, const CS_PacketExchangeShopInfoReq&, CS_PacketExchangeShopInfoRes& answer) {
  answer.type = answer.nexttype = kZodiacKind;
  answer.remainsec = Midnight(1) - Now();
  answer.rdshopid = ZodiacDraw(player).offers;
  answer.resettimes = ZodiacDraw(player).redraws;
  answer.mcash = ZodiacRedrawCost(player);
}

void RedrawZodiac(Session& player, const CS_PacketExchangeShopResetReq& request,
                  CS_PacketExchangeShopResetRes& answer) {
  auto& draw = ZodiacDraw(player);
  if (!ShowsOldOffers(draw.offers, request.pid)) {
    // The order matters. The price comes from the number of redraws before it rises, Draw needs
    // the risen number for a new seed, and Draw appends, so the old offers must be cleared first.
    Prices::RequireShown(request.price, ZodiacRedrawCost(player));
    Wallet::Pay(player, MONEYTYPE::MCASH, ZodiacRedrawCost(player), ERROR_EXCHANGESHOP_RESET_NOMONEY);
    ++draw.redraws;
    draw.offers = draw.bought = {};
    Draw(player, draw, ZodiacShelf(player.server));
  }
  answer.pid = draw.offers;
  answer.mcash = ZodiacRedrawCost(player);
}

void Exchange(Session& player, const CS_PacketItemExchangeReq& request, CS_PacketItemExchangeRes& answer) {
  answer.exchangeshopid = request.exchangeshopid;
  auto& row = RowOnSale(player, kZodiacKind, request.exchangeshopid);
  // Unlike in the mystery shop, nothing is marked as bought, so a drawn offer can be exchanged
  // again until the item is owned for good or the fragments run out.
  Require(std::ranges::count(ZodiacDraw(player).offers, row.shopid), ERROR_ITEM_EXCHANGE_NOSALE);
  Bag::Take(player, row.fragid, row.fragcnt, ERROR_ITEM_EXCHANGE_NOMONEY);
  GiveBought(player, row.cid, row.cnt, ERROR_SHOP_BUY_NO_SLOT);
}

// The lottery's shop

void BuyForPoints(Session& player, const CS_PacketLotteryShopReq& request, CS_PacketLotteryShopRes&) {
  auto& row = RowOnSale(player, kLotteryKind, request.shopid);
  // Refers to the player's own record, so the subtraction below is the payment.
  int& points = Players::Base(player.server, player.usersn).lottery;
  Require(points >= row.fragcnt, ERROR_LOTTERY_SHOP_NOMONEY);
  points -= row.fragcnt;
  GiveBought(player, row.cid, row.cnt, ERROR_LOTTERY_SHOP_BAGFULL);
  Players::SendPlayerValues(player.server, player.usersn);
}

const Handlers kSpecialShops{Answer(ListMystery), Answer(RedrawMystery), Answer(BuyMystery),
                             Answer(ListZodiac),  Answer(RedrawZodiac),  Answer(Exchange),
                             Answer(BuyForPoints)};

}  // namespace

}  // namespace Server
