#pragma once
#include "client/core/singleton.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/model/shop/shop_item.hpp"

namespace Qm {
struct ZhekouShopItem;
}

// The shop's entries, their order, and the cart's totals. The scripts hold the entries and answer the
// look-ups (content/scripts/items/shop_catalogue.lua).
class ShopDataManager : public Singleton<ShopDataManager> {
 public:
  using Entry = std::shared_ptr<ShopItem>;
  using Entries = std::vector<Entry>;
  using Offer = std::shared_ptr<Qm::ZhekouShopItem>;

  int GoldCutoffCost = 0, GermCutoffCost = 0;  // the cart's totals in gold and in diamonds
  std::map<int, unsigned> SelectShopItemNums;  // quantities in the cart, by shop id
  bool HasShowCutOffTips = false;
  void ResetDiscountTotals() { GoldCutoffCost = GermCutoffCost = 0; }

  Entry GetItem(int shopID);  // never null: for an invalid shop id, the ID is 0
  Entry GetItemByItemId(int itemId);
  Entries GetItemShops(int itemId);  // an entry for each quantity or duration on sale
  // The first entry of each item. moneytype: 1 gold, 2 diamonds; ordertype: 1 cheap first, 2 dear first;
  // tagtype: a SaleStatus; 0 turns each of them off.
  Entries GetClassifications(int shoptype, Gender gender, ShopClassification sc, bool isSelfGender,
                             int moneytype, int ordertype, int tagtype, std::string searchkey);
  Offer GetZhekouItem(int id);  // none for an unknown offer
  void Clear();

  // -1: the left one goes first; 1: the right one; 0: either.
  int Comepare(Entry left, Entry right);
  int ComepareNosale(Entry left, Entry right);
  int ComepareLovers(Entry left, Entry right);
  int ComepareZheKou(Offer left, Offer right);
  int GetSortValueBySubType(int subType);

  // Shows why a purchase failed, and wears a personal board that was bought in its chooser.
  void onShopBuyRes(const Bytes& ms);
  static void Buy(int shopID, int count);
};
