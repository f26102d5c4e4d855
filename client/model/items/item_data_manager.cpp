/*
 * Holds the catalogue in three views: by code, in order of insertion, and by pair of big type and
 * subtype. AddItem feeds all three. GetItem answers from the first and GetItems from the third,
 * while the other list queries walk the insertion order through Where with a test of their own.
 * The returned lists share the item objects with the catalogue.
 */
#include "client/model/items/item_data_manager.hpp"

CLASS(ItemDataManager, LuaObjectBase);
FIELDS(ItemDataManager, useItemCount, Microphone_Boy, Microphone_Girl, Face_Boy, Face_Girl);
MAY_BE_NONE(ItemDataManager, showNormalPresentEff, effWindow);

namespace {
constexpr int kRoomTopCode1 = 100063, kRoomTopCode2 = 100064;
constexpr int kFunctionItem = 1, kPetFood = 324;

bool IsProp(const Item& item) {
  return item.ActiveOpen == 2 || item.ID == kRoomTopCode1 || item.ID == kRoomTopCode2;
}
}  // namespace

ItemDataManager::ItemDataManager() = default;
ItemDataManager::~ItemDataManager() = default;

// Walks the codes in insertion order, because the hash map has no defined order and lists built
// from it could come out shuffled.
template <class F>
ItemDataManager::Items ItemDataManager::Where(F test) const {
  Items found;
  for (int code : order)
    if (auto entry = items.find(code); entry != items.end() && test(*entry->second))
      found.push_back(entry->second);
  return found;
}

void ItemDataManager::AddItem(std::shared_ptr<Item> item) {
  SCRIPTED(ItemDataManager, AddItem, item);
  // The flag is true only for a new code, so a replaced item keeps its old place and its code is
  // not listed twice.
  if (items.insert_or_assign(item->ID, item).second) order.push_back(item->ID);
  // The first item of a kind creates its list here.
  auto& list = classify[{item->Type, item->SubType}];
  auto known = std::find_if(list.begin(), list.end(), [&](auto& other) { return other->ID == item->ID; });
  if (known == list.end())
    list.push_back(item);
  else
    *known = item;
}

void ItemDataManager::Clear() {
  SCRIPTED(ItemDataManager, Clear);
  items.clear();
  order.clear();
}

std::shared_ptr<Item> ItemDataManager::GetItem(int id) {
  SCRIPTED(ItemDataManager, GetItem, id);
  if (auto found = items.find(id); found != items.end()) return found->second;
  // Code 0 is a bug. Other codes may have been added or removed since this client started.
  (id ? LogWarning : LogError)(Format("The item : {0} is null", id));
  // A fresh object for each failed lookup, so changing it does not touch the catalogue. Callers
  // can dereference it at once: for an unknown code CheckGender gives Gender::None and IsPropItem
  // gives false.
  return std::make_shared<Item>();
}

ItemDataManager::Items ItemDataManager::GetItems(int bigType, int smallType) {
  SCRIPTED(ItemDataManager, GetItems, bigType, smallType);
  // Uses find, as indexing would add an empty list for each unknown kind that is asked for.
  auto found = classify.find({bigType, smallType});
  return found == classify.end() ? Items() : found->second;
}

ItemDataManager::Items ItemDataManager::GetPropItems() {
  SCRIPTED(ItemDataManager, GetPropItems);
  return Where(IsProp);
}

bool ItemDataManager::IsPropItem(int itemCode) {
  SCRIPTED(ItemDataManager, IsPropItem, itemCode);
  return IsProp(*GetItem(itemCode));
}

ItemDataManager::Items ItemDataManager::GetPetFoodItems() {
  SCRIPTED(ItemDataManager, GetPetFoodItems);
  return Where([](const Item& item) { return item.Type == kFunctionItem && item.SubType == kPetFood; });
}

ItemDataManager::Items ItemDataManager::GetGroupItems(int group) {
  SCRIPTED(ItemDataManager, GetGroupItems, group);
  // Group is 0 unless set, so asking for group 0 returns the items without a group.
  return Where([=](const Item& item) { return item.Group == group; });
}

Gender ItemDataManager::CheckGender(int id) {
  SCRIPTED_STATIC(ItemDataManager, CheckGender, id);
  return Instance().GetItem(id)->Gender;
}

int ItemDataManager::GetMicrophone(Gender gender) {
  SCRIPTED_STATIC(ItemDataManager, GetMicrophone, gender);
  // Any gender other than Boy, None included, gets the girl's code; GetDefulatFace chooses in the
  // same way.
  return gender == Gender::Boy ? Microphone_Boy : Microphone_Girl;
}

int ItemDataManager::GetDefulatFace(Gender gender) {
  SCRIPTED_STATIC(ItemDataManager, GetDefulatFace, gender);
  return gender == Gender::Boy ? Face_Boy : Face_Girl;
}

std::string ItemDataManager::GetPlayerNameColorStr() {
  SCRIPTED_STATIC(ItemDataManager, GetPlayerNameColorStr);
  return "04faf1";
}

std::string ItemDataManager::GetQualityColorStr(int quality) {
  SCRIPTED_STATIC(ItemDataManager, GetQualityColorStr, quality);
  static const char* const colours[] = {"51d451", "01a2ff", "f905b7", "ff7200"};
  // Qualities count from 1: 1 gives "51d451" and 4 gives "ff7200". Anything outside 1 to 4 gives
  // an empty text, which callers must expect.
  return quality >= 1 && quality <= 4 ? colours[quality - 1] : "";
}

void ItemDataManager::SetUseItemCount(int count) {
  SCRIPTED(ItemDataManager, SetUseItemCount, count);
  useItemCount = count;
}

int ItemDataManager::GetUseItemCount() {
  SCRIPTED(ItemDataManager, GetUseItemCount);
  return useItemCount;
}

void ItemDataManager::showNormalPresentEff(int itemCode, int itemCnt, Object* effWindow) {
  SCRIPTED(ItemDataManager, showNormalPresentEff, itemCode, itemCnt, effWindow);
}

ItemDataManager::Items ItemDataManager::All() {
  SCRIPTED(ItemDataManager, All);
  return Where([](auto&) { return true; });
}
