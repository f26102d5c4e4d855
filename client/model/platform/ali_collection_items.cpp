// Reports with names and prices from the catalogue and the shop.
#include "client/model/items/item_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/records/items.hpp"

namespace {

// Compares by ID and takes the first match. The scan is linear, so a batch costs one pass over the
// catalogue per pair. `all` is kept in a local so that `found` and the end it is tested against
// belong to the same list.
std::shared_ptr<Item> Known(int id) {  // none if not in the catalogue
  const auto all = ItemDataManager::Instance().All();
  const auto found = std::ranges::find(all, id, &Item::ID);
  return found == all.end() ? nullptr : *found;
}

// `item` is the catalogue name, `currency` the name from moneytype, and `cost` the price of one
// unit; callers multiply by the count.
struct Price {
  std::string item, currency;
  int cost;
};

// Gives nothing when the shop has no such offer, when the item it sells is not in the catalogue,
// or when it is paid for in something other than gold or diamonds. The callers then send no report
// at all, rather than one with gaps.
std::optional<Price> PriceOf(int shopid) {
  auto offer = ShopDataManager::Instance().GetItem(shopid);
  // Two kinds of ID meet here: ShopID identifies the offer, while offer->ID is the item sold and
  // the key for the catalogue.
  auto item = offer && offer->ShopID == shopid ? Known(offer->ID) : nullptr;
  if (!item) return std::nullopt;
  const bool isGold = offer->CostType == CostType::Gold;
  if (!isGold && offer->CostType != CostType::Diamond) return std::nullopt;
  return Price{item->Name, AliCollection::moneytype(isGold ? Qm::MONEYTYPE::GCASH : Qm::MONEYTYPE::MCASH),
               offer->Cost};
}

// Pairs the lists by position and stops at the shorter one: ids {5, 6, 7} with counts {1, 2}
// report (5, 1) and (6, 2), and 7 is dropped. Nothing is reported if either list is empty.
void ForEachPair(const std::vector<int>& ids, const std::vector<int>& counts, auto report) {
  for (std::size_t i = 0; i < std::min(ids.size(), counts.size()); ++i) report(ids[i], counts[i]);
}

}  // namespace

void AliCollection::gainItems(std::string source, int itemid, int itemcnt) {
  SCRIPTED_STATIC(AliCollection, gainItems, source, itemid, itemcnt);
  // Passing the name instead of the ID selects the overload that takes an item name, so this is
  // not a recursion.
  if (auto item = Known(itemid)) gainItems(source, item->Name, itemcnt);
}

void AliCollection::gainItems(std::string source, std::vector<int> itemid, std::vector<int> itemcnt) {
  SCRIPTED_STATIC(AliCollection, gainItems, source, itemid, itemcnt);
  // The int arguments select the single-item overload, so an unknown ID skips its own pair and the
  // rest still go out.
  ForEachPair(itemid, itemcnt, [&](int id, int count) { gainItems(source, id, count); });
}

void AliCollection::useItems(std::string source, int itemid, int itemcnt) {
  SCRIPTED_STATIC(AliCollection, useItems, source, itemid, itemcnt);
  if (auto item = Known(itemid)) useItems(source, item->Name, itemcnt);
}

void AliCollection::useItems(std::string source, std::vector<int> itemid, std::vector<int> itemcnt) {
  SCRIPTED_STATIC(AliCollection, useItems, source, itemid, itemcnt);
  ForEachPair(itemid, itemcnt, [&](int id, int count) { useItems(source, id, count); });
}

void AliCollection::consumeCoins(std::string destination, int shopid, int number) {
  SCRIPTED_STATIC(AliCollection, consumeCoins, destination, shopid, number);
  // Reports the total, not the unit price: 3 units at 20 each are 60 coins. The product is an int
  // and has to fit in one.
  if (auto price = PriceOf(shopid)) consumeCoins(destination, price->currency, number * price->cost);
}

void AliCollection::consumeCoins(std::string destination, std::vector<int> shopid, std::vector<int> shopnum) {
  SCRIPTED_STATIC(AliCollection, consumeCoins, destination, shopid, shopnum);
  ForEachPair(shopid, shopnum, [&](int id, int count) { consumeCoins(destination, id, count); });
}

void AliCollection::consumeCoins(std::string destination, std::shared_ptr<Qm::ShopBatch> shoplist) {
  SCRIPTED_STATIC(AliCollection, consumeCoins, destination, shoplist);
  // `shoplist` must not be null. Its two lists are matched by position.
  consumeCoins(destination, shoplist->shopid, shoplist->buycnt);
}

void AliCollection::consumeForItems(std::string place, int shopid, int number) {
  SCRIPTED_STATIC(AliCollection, consumeForItems, place, shopid, number);
  // Sends the total cost and the unit count together: 3 units at 20 each become 60 coins for 3
  // items.
  if (auto price = PriceOf(shopid))
    consumeForItems(place, price->currency, number * price->cost, price->item, number);
}

void AliCollection::consumeForItems(std::string place, std::vector<int> shopid, std::vector<int> shopnum) {
  SCRIPTED_STATIC(AliCollection, consumeForItems, place, shopid, shopnum);
  ForEachPair(shopid, shopnum, [&](int id, int count) { consumeForItems(place, id, count); });
}

void AliCollection::consumeForItems(std::string place, std::shared_ptr<Qm::ShopBatch> shoplist) {
  SCRIPTED_STATIC(AliCollection, consumeForItems, place, shoplist);
  consumeForItems(place, shoplist->shopid, shoplist->buycnt);
}
