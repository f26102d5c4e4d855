/*
 * Gives the scripts access to shop entries, sorts them, and handles purchases. The look-ups have
 * only placeholder results here. The comparers turn each entry into a rank and compare the ranks,
 * so that the order stays consistent for sorting. Buy sends a request, and onShopBuyRes handles
 * the server's answer.
 */
#include "client/model/shop/shop_data_manager.hpp"

#include "client/model/friends/boards.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

RECORD(ShopItem);
FIELDS(ShopItem, ID, Cost, Sale, Times, ShopID, Discount, Name, NeedVipLv, CostType, Status, IsShow, Obtain,
       ShopType, Order);
CLASS(ShopDataManager, LuaObjectBase);
FIELDS(ShopDataManager, GoldCutoffCost, GermCutoffCost, SelectShopItemNums, HasShowCutOffTips);
MAY_BE_NONE(ShopDataManager, GetZhekouItem, 0);

namespace {

constexpr int kPersonalBoard = 336;
// Larger than the highest tag bonus in Rank, 8, so a tag decides only between entries of equal
// Order.
constexpr std::int64_t kOrderStep = 16;

template <class Key>
int CompareAscending(const Key& left, const Key& right) {
  return left < right ? -1 : right < left ? 1 : 0;
}

// During the forced guide, tagged items come first.
std::int64_t GuideSortRank(const ShopItem& entry) {
  using enum SaleStatus;
  // Within a tag, the smaller ID ranks higher. The tags stay apart as long as IDs differ by less
  // than 1 << 20, the smallest gap between two levels.
  const auto tag = entry.Status;
  return (tag == NewUser             ? 1 << 28
          : tag == New || tag == Hot ? 1 << 24
          : tag == Effect            ? 1 << 20
                                     : 0) -
         entry.ID;
}

std::int64_t Rank(const ShopItem& entry) {
  using enum SaleStatus;
  // Order 3 without a tag gives 48 and beats Order 2 with New, which gives 40.
  const auto tag = entry.Status;
  return entry.Order * kOrderStep + (tag == New ? 8 : tag == Hot ? 4 : tag == Effect ? 2 : 0);
}

// Order: running, ended, upcoming. "Sold out" depends on the offer's own type, to keep the order consistent.
std::tuple<int, bool, int> SaleRank(const ZhekouShopItem& offer, std::int64_t now) {
  using enum ZHEKOU_SHOPTYPE;
  // An offer runs from startsec up to, but not including, endsec. All ended offers share one rank
  // and so compare as equal.
  if (now >= offer.endsec) return {1, false, 0};
  if (now < offer.startsec) return {2, false, offer.startsec};
  // One type is used up by the total count, the other by the player's own count; offers of other
  // types are never sold out here.
  const bool isSoldOut = (offer.type == ZHEKOU_QIANGGOU && offer.nowcnt >= offer.limitcnt) ||
                         (offer.type == ZHEKOU_XIANGOU && offer.mycnt >= offer.limitcnt);
  // Among running offers, those still available come first, then those that end sooner. Upcoming
  // ones are sorted by their start.
  return {0, isSoldOut, offer.endsec};
}

}  // namespace

ShopDataManager::Entry ShopDataManager::GetItem(int shopID) {
  SCRIPTED(ShopDataManager, GetItem, shopID);
  // The placeholder has ID 0, which onShopBuyRes relies on to skip unknown shop ids.
  return std::make_shared<ShopItem>();
}

ShopDataManager::Entry ShopDataManager::GetItemByItemId(int itemId) {
  SCRIPTED(ShopDataManager, GetItemByItemId, itemId);
  return std::make_shared<ShopItem>();
}

ShopDataManager::Entries ShopDataManager::GetItemShops(int itemId) {
  SCRIPTED(ShopDataManager, GetItemShops, itemId);
  return {};
}

ShopDataManager::Entries ShopDataManager::GetClassifications(int shoptype, Gender gender,
                                                             ShopClassification sc, bool isSelfGender,
                                                             int moneytype, int ordertype, int tagtype,
                                                             std::string searchkey) {
  SCRIPTED(ShopDataManager, GetClassifications, shoptype, gender, sc, isSelfGender, moneytype, ordertype,
           tagtype, searchkey);
  return {};
}

ShopDataManager::Offer ShopDataManager::GetZhekouItem(int id) {
  SCRIPTED(ShopDataManager, GetZhekouItem, id);
  return nullptr;
}

void ShopDataManager::Clear() { SCRIPTED(ShopDataManager, Clear); }

int ShopDataManager::Comepare(Entry left, Entry right) {
  SCRIPTED(ShopDataManager, Comepare, left, right);
  const auto rank = GuideManager::Instance().IsForceGuiding() ? GuideSortRank : Rank;
  // The sides are swapped to put the higher rank first: 48 on the left and 40 on the right compare
  // as 40 < 48, which gives -1.
  return CompareAscending(rank(*right), rank(*left));
}

int ShopDataManager::ComepareNosale(Entry left, Entry right) {
  SCRIPTED(ShopDataManager, ComepareNosale, left, right);
  return CompareAscending(right->Order, left->Order);
}

int ShopDataManager::ComepareLovers(Entry left, Entry right) {
  SCRIPTED(ShopDataManager, ComepareLovers, left, right);
  auto rank = [&](const ShopItem& entry) {
    auto item = ItemDataManager::Instance().GetItem(entry.ID);
    // LoverCoat decides first, and the weight of the subtype only between equal values; smaller
    // ones go first.
    return std::pair(item->LoverCoat, GetSortValueBySubType(item->SubType));
  };
  return CompareAscending(rank(*left), rank(*right));
}

int ShopDataManager::ComepareZheKou(Offer left, Offer right) {
  SCRIPTED(ShopDataManager, ComepareZheKou, left, right);
  // Read once, so that both offers are judged at the same moment.
  const std::int64_t now = Client::Instance().ServerTime();
  return CompareAscending(SaleRank(*left, now), SaleRank(*right, now));
}

int ShopDataManager::GetSortValueBySubType(int subType) {
  SCRIPTED(ShopDataManager, GetSortValueBySubType, subType);
  // Indexed by subtype. In ascending order this puts subtype 5 first, then 1, 0, 2, 3, 4 and 6; a
  // subtype outside the table weighs 0, like 5.
  constexpr int kWeights[] = {64, 16, 256, 1024, 4096, 0, 16384};
  return subType >= 0 && subType < std::ssize(kWeights) ? kWeights[subType] : 0;
}

void ShopDataManager::onShopBuyRes(const Bytes& ms) {
  SCRIPTED(ShopDataManager, onShopBuyRes, ms);
  auto answer = Message::Read<CS_PacketItemShopBuyRes>(ms);
  // A successful answer may still come without a batch, and then there is nothing to wear.
  if (!Helper::CheckServerErrorCode(answer->res) || !answer->shopbatch) return;
  for (int shopID : answer->shopbatch->shopid) {
    const int code = GetItem(shopID)->ID;
    // The zero code is tested first, so the item data is never asked for the placeholder's ID.
    if (!code || ItemDataManager::Instance().GetItem(code)->SubType != kPersonalBoard) continue;
    Boards::Bought(code);
  }
}

void ShopDataManager::Buy(int shopID, int count) {
  SCRIPTED_STATIC(ShopDataManager, Buy, shopID, count);
  Client::Send<CS_PacketItemShopBuyReq>([&](auto& request) {
    request.shopbatch = std::make_shared<ShopBatch>();
    // The ids and the counts are parallel lists; a single purchase fills one place in each.
    request.shopbatch->shopid = {shopID};
    request.shopbatch->buycnt = {count};
  });
}
