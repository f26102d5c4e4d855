/*
 * Turns a basket of shop offers into a bill, hands over the goods and takes the payment. Buy shows
 * the order: PriceFor checks and adds up the basket, RedeemCoupon lowers the diamonds, Deliver
 * fills the bag, and Pay charges what is left. UseOrBuy takes a shorter way for items that are
 * used up at once. OwnsOrExpects keeps players from getting a permanent item twice, by looking in
 * the mail, in the bag and among the sale's unfilled groups.
 */
#include "server/shop/till.hpp"

#include "client/protocol/messages/shop.hpp"
#include "server/player/mail.hpp"
#include "server/player/spending.hpp"
#include "server/shop/sale.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kCoupon = 304, kInDiamonds = 1;

bool SuitsGender(const CatalogueItem& thing, GENDER gender) {
  return thing.gender == static_cast<int>(gender) || thing.gender == static_cast<int>(GENDER::GENDER_BOTH) ||
         thing.gender == static_cast<int>(GENDER::GENDER_NONE);
}

void Buy(Session& player, const CS_PacketItemShopBuyReq& request, CS_PacketItemShopBuyRes& answer) {
  // A refusal names the basket too, so that each window knows its own answer.
  if (request.shopbatch && request.shopbatch->shopid.size() <= Till::kMostLines &&
      request.shopbatch->buycnt.size() <= Till::kMostLines)
    answer.shopbatch = request.shopbatch;
  auto& server = player.server;
  auto bill = Till::PriceFor(player, request.shopbatch.get(), ERROR_SHOP_BUY_NO_ITEM);
  for (auto& line : bill.goods)
    Require(SuitsGender(*server.catalogue.Item(line.code), Players::Base(server, player.usersn).gender),
            ERROR_SHOP_BUY_WRONG_GENDER);
  Till::RedeemCoupon(player, bill, request.itemcode, ERROR_SHOP_BUY_CANNOT_USECARD);
  Till::Deliver(server, player.usersn, bill);
  Till::Pay(player, bill, ERROR_SHOP_BUY_NO_MONEY);
}

const Handlers kTill{Answer(Buy)};

}  // namespace

Till::Bill Till::Price(GameServer& server, const ShopBatch* batch, ret_error_code notForSale) {
  Require(batch && !batch->shopid.empty() && batch->shopid.size() <= kMostLines &&
              batch->shopid.size() == batch->buycnt.size(),
          notForSale);
  Bill bill;
  for (std::size_t i = 0; i < batch->shopid.size(); ++i) {
    const auto offer = server.catalogue.Offer(batch->shopid[i]);
    const int count = batch->buycnt[i];
    // An offer for ever sells once per line, which also keeps kForEver unchanged by the
    // multiplication below. A pack of 10 bought 3 times becomes 30 pieces.
    Require(offer && count > 0 && count <= (offer->times == Bag::kForEver ? 1 : kMostPieces), notForSale);
    bill.goods.push_back({offer->item, offer->times * count});
    (offer->costType == kInDiamonds ? bill.diamonds : bill.gold) += std::int64_t{offer->cost} * count;
  }
  return bill;
}

Till::Bill Till::PriceFor(Session& buyer, const ShopBatch* batch, ret_error_code notForSale) {
  // Price has to come first: it refuses unknown offers, so each lookup below finds one.
  Bill bill = Price(buyer.server, batch, notForSale);
  for (int shopID : batch->shopid)
    Require(buyer.server.catalogue.Offer(shopID)->needVipLv <= Players::Base(buyer.server, buyer.usersn).vip,
            notForSale);
  return bill;
}

void Till::RedeemCoupon(Session& payer, Bill& bill, int coupon, ret_error_code doesNotApply) {
  if (!coupon) return;
  const auto thing = payer.server.catalogue.Item(coupon);
  // value2 is the smallest bill the coupon accepts, and value the discount: with 80 and 30, a bill
  // of 100 diamonds falls to 70. A bill in gold alone is refused, and a discount above the bill
  // stops at 0.
  Require(thing && thing->subType == kCoupon && bill.diamonds > 0 && bill.diamonds >= thing->value2,
          doesNotApply);
  Bag::Take(payer, coupon, 1, doesNotApply);
  bill.diamonds = std::max<std::int64_t>(0, bill.diamonds - thing->value);
}

void Till::Pay(Session& payer, const Bill& bill, ret_error_code tooLittle) {
  Wallet::Pay(payer, MONEYTYPE::GCASH, bill.gold, tooLittle);
  Wallet::Pay(payer, MONEYTYPE::MCASH, bill.diamonds, tooLittle);
  if (bill.gold + bill.diamonds > 0) Spending::CountPurchase(payer.server, payer.usersn);
}

bool Till::CanGoIntoBag(GameServer& server, const Bill& bill) {
  return std::ranges::none_of(bill.goods, [&](auto& line) {
    return server.catalogue.Item(line.code)->type == static_cast<int>(BIGTYPE::BIGTYPE_BABY_AVATAR);
  });
}

bool Till::OwnsForGood(GameServer& server, int usersn, int code) {
  auto* owned = Bag::Find(server, usersn, code);
  return owned && owned->expireddate == UINT32_MAX;
}

bool Till::OwnsOrExpects(GameServer& server, int usersn, int code) {
  for (auto& letter : server.store.Get<Kept::Mailbox>(usersn).letters) {
    auto& head = *letter->head;
    // Only attachments given for good count, and a letter that is a bill is passed over.
    for (std::size_t i = 0; i < head.pid.size() && !Mail::IsBill(head); ++i)
      if (head.pid[i] == code && head.pidcnt[i] == Bag::kForEver) return true;
  }
  return OwnsForGood(server, usersn, code) || Sale::IsAwaited(server, usersn, code);
}

void Till::Deliver(GameServer& server, int usersn, const Bill& bill) {
  Require(CanGoIntoBag(server, bill), ERROR_SHOP_BUY_NO_ITEM);
  for (auto& line : bill.goods) {
    // Checked line by line, after the earlier goods were given, so a permanent item listed twice
    // is met in the bag the second time.
    Require(!OwnsOrExpects(server, usersn, line.code), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
    Bag::Give(server, usersn, line.code, line.count);
  }
}

void Till::UseOrBuy(Session& player, int code, int count, ret_error_code cannot, int shownPrice) {
  Require(count > 0 && count <= kMostPieces, cannot);
  auto* owned = Bag::Find(player.server, player.usersn, code);
  const int fromBag = owned ? std::min(count, owned->itemcnt) : 0;
  if (fromBag) Bag::Take(player, code, fromBag, cannot);
  if (fromBag == count) return;
  const auto offer = player.server.catalogue.OfferOf(code);
  // Timed items are refused because their count is in days, not pieces. The pack size must be
  // above 0, as it divides below.
  Require(offer && offer->times > 0 && !player.server.catalogue.Item(code)->isTimed, cannot);
  const int missing = count - fromBag;
  ShopBatch packs;
  packs.shopid = {offer->shopID};
  // Rounds up to whole packs: for 7 items with 2 in the bag, 5 are missing, and packs of 3 make (5
  // - 1) / 3 + 1 = 2. The spare piece, 6 - 5 = 1, goes to the player at the end.
  packs.buycnt = {(missing - 1) / offer->times + 1};
  const Bill bill = PriceFor(player, &packs, cannot);
  // A negative shownPrice, the default, sets no limit.
  Require(shownPrice < 0 || bill.gold + bill.diamonds <= shownPrice, ERROR_SHOP_BUY_UNKNOWN);
  Pay(player, bill, cannot);
  Bag::Reward(player.server, player.usersn, code, bill.goods.front().count - missing);
}

}  // namespace Server
