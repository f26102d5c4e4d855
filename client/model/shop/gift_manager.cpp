/*
 * Keeps the gifts in a map by ID, which addGift fills and GetItem and Items read. The gifts are
 * shared, so a change made through a returned pointer is seen by every holder.
 */
#include "client/model/shop/gift_manager.hpp"

#include "engine/base/plain_records.hpp"

RECORD(GiftEffectData);
CONSTRUCTOR(GiftEffectData, std::string, bool);
FIELDS(GiftEffectData, Name, Random);
COMPARED(GiftEffectData);
RECORD(GiftItem);
FIELDS(GiftItem, ID, Cost, Amount, Discount, Sale, Name, Type, CostType, Effect, Health, Popularity);
CLASS(GiftManager, LuaObjectBase);

void GiftManager::Initialize() { SCRIPTED(GiftManager, Initialize); }

void GiftManager::addGift(Gift item) {
  SCRIPTED(GiftManager, addGift, item);
  // For a duplicate the earlier gift stays in place, and the error reports the id.
  if (!mItems.emplace(item->ID, item).second)
    throw std::runtime_error(Format("gift {0} is there twice", item->ID));
}

GiftManager::Gift GiftManager::GetItem(unsigned id) {
  SCRIPTED(GiftManager, GetItem, id);
  if (!mItems.contains(id)) throw std::runtime_error(Format("there is no gift {0}", id));
  return mItems.at(id);
}

std::vector<GiftManager::Gift> GiftManager::Items() {
  SCRIPTED(GiftManager, Items);
  std::vector<Gift> all;
  // The map yields the gifts by ascending ID.
  for (auto& [id, gift] : mItems) all.push_back(gift);
  return all;
}
