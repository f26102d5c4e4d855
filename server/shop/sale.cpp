// The sale: each day, a few permanent items cost less.
#include "server/shop/sale.hpp"

#include <random>

#include "client/protocol/messages/offers.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/player/mail.hpp"
#include "server/player/prices.hpp"
#include "server/player/spending.hpp"
#include "server/shop/gifts.hpp"
#include "server/shop/special_kept.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum ZHEKOU_SHOPTYPE;

namespace {

// Spaces the offer ids: an id is the day times ten plus a place, counted from 1. kTerms may have
// at most ten rows, or the ids of neighbouring days would meet.
constexpr int kOffersADay = 10;

// What limit counts depends on the type: pieces for all players together with ZHEKOU_QIANGGOU,
// purchases per player with ZHEKOU_XIANGOU, members of a group with ZHEKOU_TUANGOU. percent is the
// part of the usual price that is still paid.
struct OfferTerms {
  ZHEKOU_SHOPTYPE type;
  int percent, limit, fromHour;
};
// Matched by place with sale.things, so reordering the rows changes the terms of items already
// drawn for the day.
constexpr OfferTerms kTerms[] = {{ZHEKOU_QIANGGOU, 50, 5, 0},  {ZHEKOU_XIANGOU, 70, 1, 0},
                                 {ZHEKOU_TUANGOU, 60, 4, 0},   {ZHEKOU_XIANGOU, 80, 1, 0},
                                 {ZHEKOU_QIANGGOU, 40, 3, 12}, {ZHEKOU_QIANGGOU, 30, 2, 19}};

void Refund(GameServer& server, Kept::SalePurchase& purchase) {
  PacketNoteInfoLite head;
  Mail::Attach(head, purchase.owedCode, purchase.owed);
  Mail::Send(server, purchase.buyer, head, server.catalogue.Text("server_group_failed"));
  purchase.owed = 0;
}

// Returns today's sale. On a new day, first refunds groups that did not fill. If a buyer's letters are
// damaged, keeps the debt for another day.
Kept::Sale& SaleOfToday(GameServer& server) {
  auto& sale = server.store.Get<Kept::Sale>(1);
  if (!SetToToday(sale.day)) return sale;
  sale.things.clear();
  // A purchase without debt is dropped. One whose refund failed stays and is tried again at the
  // next change of day; its old offer id keeps it out of today's counts.
  std::erase_if(sale.purchases, [&](auto& purchase) {
    if (purchase->owed) SkipIfDamaged(server, [&] { Refund(server, *purchase); });
    return !purchase->owed;
  });
  return sale;
}

// Offers tied to a VIP level are left out, since the sale makes no VIP check of its own.
Maybe<const CatalogueOffer> PermanentOffer(GameServer& server, int code) {
  const auto offer = Prices::OfferForDays(server, code, Bag::kForEver);
  return offer && !offer->needVipLv ? offer : nullptr;
}

// Draws the items once a day, so that a release does not change offers or groups.
const std::vector<int>& ItemsOfToday(GameServer& server, Kept::Sale& sale) {
  if (!sale.things.empty()) return sale.things;
  std::vector<int> choice;
  for (auto* thing : server.catalogue.Items(static_cast<int>(BIGTYPE::BIGTYPE_AVATAR)))
    if (PermanentOffer(server, thing->id)) choice.push_back(thing->id);
  std::mt19937 chance(static_cast<unsigned>(sale.day));
  // Draws without repeats, by removing each drawn item from the choice. With 40 items and a random
  // value of 85, the place is 85 % 40 = 5. If there are fewer items than terms, the sale is
  // shorter.
  for (std::size_t i = 0; i < std::size(kTerms) && !choice.empty(); ++i) {
    const auto drawn = choice.begin() + static_cast<std::ptrdiff_t>(chance() % choice.size());
    sale.things.push_back(*drawn);
    choice.erase(drawn);
  }
  return sale.things;
}

std::vector<ZhekouShopItem> Offers(GameServer& server, int usersn = 0) {
  auto& sale = SaleOfToday(server);
  std::vector<ZhekouShopItem> offers;
  int number = 0;
  for (int thing : ItemsOfToday(server, sale)) {
    // The number rises before the check below, so an item that has gone off sale leaves a gap, and
    // the later ones keep their terms and ids.
    auto& terms = kTerms[number++];
    const auto usual = PermanentOffer(server, thing);
    if (!usual) continue;  // no longer for sale
    auto& offer = offers.emplace_back();
    // On day 20000 the third item has id 200003. Sale::IsAwaited reverses this sum.
    offer.id = sale.day * kOffersADay + number;
    offer.type = terms.type;
    offer.itemcode = thing;
    offer.itemcnt = Bag::kForEver;
    offer.limitcnt = terms.limit;
    offer.moneytype = static_cast<MONEYTYPE>(usual->costType);
    offer.orgcost = usual->cost;
    // Rounds down, but not to nothing: 99 at 70 percent costs 69, while 1 at 30 percent would come
    // to 0 and costs 1.
    offer.moneycost = std::max(1, offer.orgcost * terms.percent / 100);
    offer.startsec = Midnight() + terms.fromHour * kHour;
    offer.endsec = Midnight(1);
    for (auto& purchase : sale.purchases) {
      offer.nowcnt += purchase->offer == offer.id;
      offer.mycnt += purchase->offer == offer.id && purchase->buyer == usersn;
    }
  }
  return offers;
}

void List(Session& player, const CS_PacketShopZhekouInfoReq&, CS_PacketShopZhekouInfoRes& answer) {
  for (auto& offer : Offers(player.server, player.usersn))
    answer.shopinfo.push_back(std::make_shared<ZhekouShopItem>(offer));
}

// The inhabitants with fewest items join a group, one after the other.
void InviteInhabitants(GameServer& server, const ZhekouShopItem& offer) {
  constexpr double kSecondsBetween = 20;
  // For a new group, the offer was counted before the first member's purchase was added, so a
  // count of 0 stands for one member: a group of 4 then lacks 3. After a restart the count is used
  // as it is.
  int missing = offer.limitcnt - std::max(offer.nowcnt, 1);
  auto neighbours = Inhabitants::All(server);
  std::erase_if(neighbours, [&](Session* one) {
    return std::ranges::any_of(SaleOfToday(server).purchases, [&](auto& purchase) {
      return purchase->offer == offer.id && purchase->buyer == one->usersn;
    });
  });
  std::ranges::stable_sort(neighbours, {},
                           [&](Session* one) { return Bag::Items(server, one->usersn).size(); });
  // The delay shrinks with each request: with three missing, it is 60, 40 and then 20 seconds.
  // Those who own the item for good are skipped without using up a place, as JoinGroup would
  // refuse them.
  for (Session* neighbour : neighbours) {
    if (!missing) return;
    if (Till::OwnsForGood(server, neighbour->usersn, offer.itemcode)) continue;
    neighbour->Ask<CS_PacketShopZhekouBuyReq>(kSecondsBetween * missing--,
                                              [&](auto& request) { request.id = offer.id; });
  }
}

// Sends a buyer the group's item. Only now the held payment counts as spent.
void DeliverGroupItem(GameServer& server, const ZhekouShopItem& offer, Kept::SalePurchase& purchase) {
  PacketNoteInfoLite head;
  Mail::Attach(head, offer.itemcode, offer.itemcnt);
  Mail::Send(server, purchase.buyer, head, server.catalogue.Text("server_group_full"));
  // The debt is cleared only once the letter is sent, so a failed letter leaves it for the refund.
  // The currency is read back from the item code that JoinGroup stored.
  const int paid = std::exchange(purchase.owed, 0);
  const auto money =
      purchase.owedCode == Mail::ItemCodeOf(MONEYTYPE::MCASH) ? MONEYTYPE::MCASH : MONEYTYPE::GCASH;
  if (purchase.isHeld) Spending::Count(server, purchase.buyer, money, paid);
  Spending::CountPurchase(server, purchase.buyer);
}

// Joins a group, and sends its goods by mail once it is full. A buyer with damaged letters is refunded later,
// like groups that did not fill.
void JoinGroup(Session& player, const ZhekouShopItem& offer, Kept::SalePurchase& mine) {
  auto& server = player.server;
  // Must run before mine.owed is set: the purchase is already listed, and with a debt
  // Sale::IsAwaited would take it for an item the player expects, and refuse it.
  Require(!Till::OwnsOrExpects(server, player.usersn, offer.itemcode), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  if (player.isInhabitant)
    Wallet::Give(server, player.usersn, offer.moneytype, offer.moneycost);  // lets the inhabitant pay
  Spending::PayRefundable(player, offer.moneytype, offer.moneycost, ERROR_SHOP_BUY_ZHEKOU_NO_MONEY);
  mine.owedCode = Mail::ItemCodeOf(offer.moneytype);
  mine.owed = offer.moneycost;
  mine.isHeld = true;
  if (!offer.nowcnt) InviteInhabitants(server, offer);
  // nowcnt leaves this player out, so with a limit of 4 the group fills at a count of 3. Whoever
  // joins a group that is already full also gets past this line and is served at once.
  if (offer.nowcnt + 1 < offer.limitcnt) return;
  for (auto& purchase : SaleOfToday(server).purchases) {
    if (purchase->offer != offer.id || !purchase->owed) continue;
    if (purchase->buyer == player.usersn)
      DeliverGroupItem(server, offer, *purchase);
    else
      SkipIfDamaged(server, [&] { DeliverGroupItem(server, offer, *purchase); });
  }
}

void Buy(Session& player, const CS_PacketShopZhekouBuyReq& request, CS_PacketShopZhekouBuyRes& answer) {
  answer.id = request.id;
  answer.targetsn = request.targetsn;
  auto& server = player.server;
  std::vector<ZhekouShopItem> offers;
  {
    // Offers looks up the price of each item of the day. The pause keeps those lookups out of the
    // catalogue's readings, which would otherwise cover items the player is not buying.
    const Readings::Pause aside(server.catalogue.readings);
    offers = Offers(server, player.usersn);
  }
  const auto offer = std::ranges::find(offers, request.id, &ZhekouShopItem::id);
  Require(offer != offers.end() && offer->startsec <= Now(), ERROR_SHOP_BUY_ZHEKOU_NO_OPEN);
  PermanentOffer(server, offer->itemcode);  // so that MayCharge checks only this offer's price
  if (offer->type == ZHEKOU_QIANGGOU)
    Require(offer->nowcnt < offer->limitcnt, ERROR_SHOP_BUY_ZHEKOU_OUTOFSALE);
  if (offer->type == ZHEKOU_XIANGOU) Require(offer->mycnt < offer->limitcnt, ERROR_SHOP_BUY_ZHEKOU_LIMITED);
  if (offer->type == ZHEKOU_TUANGOU) Require(!offer->mycnt, ERROR_SHOP_BUY_ZHEKOU_NO_ALREADY);

  Till::Bill bill{{{offer->itemcode, offer->itemcnt}}};
  (offer->moneytype == MONEYTYPE::MCASH ? bill.diamonds : bill.gold) = offer->moneycost;
  // Listed before payment, because JoinGroup finds the new member in this list when it delivers to
  // a full group. The counts in offer were taken earlier and do not include it.
  auto purchase = SaleOfToday(server).purchases.emplace_back(std::make_shared<Kept::SalePurchase>());
  purchase->offer = offer->id;
  purchase->buyer = player.usersn;
  if (request.targetsn) {
    Require(offer->type == ZHEKOU_QIANGGOU, ERROR_SHOP_BUY_ZHEKOU_NO_OPEN);
    Gifts::Check(player, request.targetsn, bill, request.content);
    Till::Pay(player, bill, ERROR_SHOP_BUY_ZHEKOU_NO_MONEY);
    Gifts::Post(player, request.targetsn, bill, request.content);
  } else if (offer->type == ZHEKOU_TUANGOU) {
    JoinGroup(player, *offer, *purchase);
  } else {
    Till::Deliver(server, player.usersn, bill);
    Till::Pay(player, bill, ERROR_SHOP_BUY_ZHEKOU_NO_MONEY);
  }
  if (offer->type == ZHEKOU_XIANGOU) return;  // others see no change
  for (Session* other : server.Players())
    if (other != &player) other->Send<CS_PacketShopZhekouUpdateRes>();
}

// After a restart, lets inhabitants fill the open groups.
void FillOpenGroups(GameServer& server) {
  for (auto& offer : Offers(server))
    if (offer.type == ZHEKOU_TUANGOU && offer.nowcnt && offer.nowcnt < offer.limitcnt)
      InviteInhabitants(server, offer);
}

// The minute timer also drives the change of day, so refunds are sent even if nobody opens the
// sale.
const Handlers kSale{Answer(List), Answer(Buy), OnServerStart([](GameServer& server) {
                       server.After(0, [&server] { FillOpenGroups(server); });
                       Every(server, kMinute, [](GameServer& server) { SaleOfToday(server); });
                     })};

}  // namespace

bool Sale::IsAwaited(GameServer& server, int usersn, int code) {
  const auto& sale = server.store.Get<Kept::Sale>(1);
  return std::ranges::any_of(sale.purchases, [&](auto& purchase) {
    // Id 200003 on day 20000 gives place 2. An id from the day before gives a negative place, so a
    // debt left from then does not count as awaited. The sale is read without SaleOfToday, so that
    // asking does not start refunds.
    const int place = purchase->offer - sale.day * kOffersADay - 1;
    return purchase->buyer == usersn && purchase->owed && place >= 0 && place < std::ssize(sale.things) &&
           sale.things[static_cast<std::size_t>(place)] == code;
  });
}

}  // namespace Server
