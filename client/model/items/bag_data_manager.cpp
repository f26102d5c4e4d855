/*
 * Keeps the player's items as pairs of ID and number in two stores, one for the bag and one for
 * fragments. ResetBag splits a full list of item records between them, and later updates, uses and
 * removals act on the bag. What a number means depends on the item's BagType, a count or an expiry
 * date, so look-ups ask ItemDataManager for the item before they read it. The list methods filter
 * copies of the bag's entries through Where, and the sorted ones put what the player wears first,
 * by the avatar data in RoleManager.
 */
#include "client/model/items/bag_data_manager.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/records/items.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "engine/base/plain_records.hpp"
#include "engine/base/sort.hpp"

RECORD(BagData);
FIELDS(BagData, ID, Number);
COMPARED(BagData);
CLASS(BagDataManager, LuaObjectBase);
FIELDS(BagDataManager, BagLimit);
METHODS(BagDataManager, Size, FragmentSize, RewardIsInMail);

namespace {

constexpr int kBagIsFull = 9001;

using Qm::BIGTYPE;
// Both ends belong to the range: GetAllBagItems leaves out 700000 and 799999 alike.
constexpr int kFirstMoneyCode = 700000, kLastMoneyCode = 799999;
constexpr int kFirstIgnoredCode = 70000, kLastIgnoredCode = 70004;
// Item sub-types. Most others in use are listed under "Things" in docs/changing.md.
constexpr int kCoupon = 304, kWing = 201, kMount = 911, kThrone = 912, kPersonalBoard = 336;

std::shared_ptr<Item> ItemByCode(int id) { return ItemDataManager::Instance().GetItem(id); }
bool IsOfType(const Item& item, BIGTYPE type) { return item.Type == static_cast<int>(type); }
bool IsOneOf(int value, std::initializer_list<int> list) {
  return std::find(list.begin(), list.end(), value) != list.end();
}
// Expects an ID that ItemDataManager knows, since the result is used at once. Callers check first
// that the store holds the ID.
bool IsCounted(int id) { return ItemByCode(id)->BagType == static_cast<unsigned>(BagType::NUM); }
bool Expires(const Item& item) { return item.BagType == static_cast<unsigned>(BagType::TIME); }

}  // namespace

// Searches from the front and returns a pointer into the vector, or null. The pointer is good only
// until the next Set or Remove, which may move or erase entries.
BagData* BagDataManager::Store::Find(int id) {
  for (auto& entry : entries)
    if (entry.ID == id) return &entry;
  return nullptr;
}
// Replaces the whole entry if the ID is present and appends it otherwise, so that each ID occurs
// once, which Find relies on. Numbers are not added up: 3 and then 5 for the same ID leaves 5.
void BagDataManager::Store::Set(BagData data) {
  if (auto* entry = Find(data.ID))
    *entry = data;
  else
    entries.push_back(data);
}
void BagDataManager::Store::Remove(int id) {
  std::erase_if(entries, [=](auto& entry) { return entry.ID == id; });
}

// Changes of the bag

void BagDataManager::ResetBag(std::vector<std::shared_ptr<Qm::PacketItemInfo>> items) {
  SCRIPTED(BagDataManager, ResetBag, items);
  // Both stores are emptied first, so an item that is not in the new list is gone afterwards.
  bag = {};
  fragments = {};
  for (auto& info : items) {
    auto item = ItemByCode(info->itemcode);
    // An expiring item stores its date as its number, any other item its count. The date goes
    // through 32 unsigned bits before it is widened, so that one with the top bit set stays
    // positive: 0x80000000 becomes 2147483648.
    std::int64_t number =
        Expires(*item) ? std::int64_t(std::uint32_t(info->expireddate)) : std::int64_t(info->itemcnt);
    (IsOfType(*item, BIGTYPE::BIGTYPE_FRAG) ? fragments : bag).Set({info->itemcode, number});
  }
}

// Returns true only if a new entry was added. False covers an ignored code, a full bag and also a
// successful change of an item already held, so it does not mean that nothing happened.
bool BagDataManager::UpdateBagItem(BagData data) {
  SCRIPTED(BagDataManager, UpdateBagItem, data);
  if (data.ID == 0 || (data.ID >= kFirstIgnoredCode && data.ID <= kLastIgnoredCode)) return false;
  // Comes before the check of the limit, because changing an item already held takes no further
  // place and must work in a full bag too.
  if (auto* entry = bag.Find(data.ID)) {
    *entry = data;
    return false;
  }
  if (Size() >= BagLimit) {
    LogInfo(Helper::GetLanguage(kBagIsFull));
    return false;
  }
  bag.Set(data);
  return true;
}

// Takes `num` pieces from the bag and tells listeners which kind of change it was. With 5 held,
// using 2 leaves 3 and sends the ID with 3; using 5 or more removes the entry and sends a general
// refresh. An ID that is not in the bag changes nothing and sends nothing.
void BagDataManager::UseItem(int id, unsigned num) {
  SCRIPTED(BagDataManager, UseItem, id, num);
  auto* entry = bag.Find(id);
  if (!entry) return;
  auto& events = ClientMsgDispatcher::Instance();
  if (num >= entry->Number) {
    // `entry` points into the store and must not be used after this call.
    bag.Remove(id);
    events.Dispatch(MH_BagRefresh, MA_BagRefresh);
  } else {
    entry->Number -= num;
    events.Dispatch(MH_BagItemEquip, MA_BagItemEquip, {id, entry->Number});
  }
}

// Unlike UseItem, dispatches no event, so a caller that needs windows to refresh must see to it.
// An absent ID is ignored.
void BagDataManager::RemoveItem(int id) {
  SCRIPTED(BagDataManager, RemoveItem, id);
  bag.Remove(id);
}

// True if `addCount` more entries would not fit. With a limit of 100, 99 entries and 1 more give
// false, as the last place may be filled; 100 and 1 more give true.
bool BagDataManager::CheckBagExtends(int addCount) {
  SCRIPTED(BagDataManager, CheckBagExtends, addCount);
  return Size() + addCount > BagLimit;
}

bool BagDataManager::RewardIsInMail() {
  // Both conditions are needed: a full bag alone does not show that the latest answer brought
  // anything, and the red dot alone may have come while there was still room.
  return CheckBagExtends(1) && RedDotManager::Instance().IsFromLatestAnswer(Qm::REDPOINT::REDPOINT_NOTE);
}

// Look-ups of one item

bool BagDataManager::IsContainsThisItemById(int id) {
  SCRIPTED(BagDataManager, IsContainsThisItemById, id);
  // Tests only for an entry, so one whose number has dropped to 0 still counts here, while
  // CheckHasItem rejects it.
  return bag.Find(id) != nullptr;
}

// Returns a copy, so changing it leaves the bag as it was. An absent ID gives a default BagData.
BagData BagDataManager::GetBagItem(int id) {
  SCRIPTED(BagDataManager, GetBagItem, id);
  auto* entry = bag.Find(id);
  return entry ? *entry : BagData();
}

BagData BagDataManager::GetBagFragmentItem(int id) {
  SCRIPTED(BagDataManager, GetBagFragmentItem, id);
  auto* entry = fragments.Find(id);
  return entry ? *entry : BagData();
}

bool BagDataManager::CheckHasItem(int id) {
  SCRIPTED(BagDataManager, CheckHasItem, id);
  auto* entry = bag.Find(id);
  if (!entry) return false;
  // For an expiring item the number is a date, so any value but 0 counts as owned, negative ones
  // included. A counted item needs at least 1.
  return Expires(*ItemByCode(id)) ? entry->Number != 0 : entry->Number > 0;
}

int BagDataManager::GetItemNum(int id) {
  SCRIPTED(BagDataManager, GetItemNum, id);
  auto* entry = bag.Find(id);
  // Only items of the NUM type have a count. Others give 0 even when held, so that an expiry date
  // is never taken for an amount.
  return entry && IsCounted(id) ? static_cast<int>(entry->Number) : 0;
}

int BagDataManager::GetFragmentItemNum(int id) {
  SCRIPTED(BagDataManager, GetFragmentItemNum, id);
  auto* entry = fragments.Find(id);
  return entry && IsCounted(id) ? static_cast<int>(entry->Number) : 0;
}

std::string BagDataManager::CountItem(int id) {
  SCRIPTED(BagDataManager, CountItem, id);
  auto* entry = bag.Find(id);
  // Formats the stored number directly, without the narrowing to int that GetItemNum does.
  return entry && IsCounted(id) ? std::to_string(entry->Number) : "0";
}

bool BagDataManager::CheckHasItemType(int type) {
  SCRIPTED(BagDataManager, CheckHasItemType, type);
  return std::any_of(bag.entries.begin(), bag.entries.end(),
                     [=](auto& entry) { return entry.Number != 0 && ItemByCode(entry.ID)->Type == type; });
}

int BagDataManager::GetForeverWingCount() {
  SCRIPTED(BagDataManager, GetForeverWingCount);
  auto wings = ItemsOfSubTypes({kWing}, false);
  return static_cast<int>(
      std::count_if(wings.begin(), wings.end(), [](auto& entry) { return entry.Number == -1; }));
}

// Counts entries, not pieces: a single entry with the number 20 adds 1.
int BagDataManager::GetItemsCountBySubType(int subType) {
  SCRIPTED(BagDataManager, GetItemsCountBySubType, subType);
  return static_cast<int>(ItemsOfSubTypes({subType}, false).size());
}

// Lists of items

template <class F>
BagDataManager::List BagDataManager::Where(F test, bool sorted) {
  // Collects copies in bag order, so a caller may keep or reorder the list without touching the
  // bag. The test sees the item's description, not its number, so entries with the number 0 are
  // listed too.
  List found;
  for (auto& entry : bag.entries)
    if (test(*ItemByCode(entry.ID))) found.push_back(entry);
  if (sorted) Sort(found, [this](auto& a, auto& b) { return CompareByUse(a, b); });
  return found;
}
BagDataManager::List BagDataManager::ItemsOfSubTypes(std::initializer_list<int> subTypes, bool sorted) {
  return Where([&](const Item& item) { return IsOneOf(item.SubType, subTypes); }, sorted);
}

BagDataManager::List BagDataManager::GetAllBagItems() {
  SCRIPTED(BagDataManager, GetAllBagItems);
  List all;
  // Does not go through Where, because the money codes are told by the ID alone. They are hidden
  // only from this list; GetItemNum still finds them in the bag.
  for (auto& entry : bag.entries)
    if (entry.ID < kFirstMoneyCode || entry.ID > kLastMoneyCode) all.push_back(entry);
  Sort(all, [this](auto& a, auto& b) { return CompareByUse(a, b); });
  return all;
}

BagDataManager::List BagDataManager::GetAllDressItems() {
  SCRIPTED(BagDataManager, GetAllDressItems);
  return Where(
      [](auto& item) {
        // Sub-types 0 to 4 are the suits, hair, coats, pants and shoes that the methods below list
        // one by one.
        return IsOfType(item, BIGTYPE::BIGTYPE_AVATAR) && item.SubType >= 0 && item.SubType <= 4;
      },
      true);
}

BagDataManager::List BagDataManager::GetAllDecorationItems() {
  SCRIPTED(BagDataManager, GetAllDecorationItems);
  return Where(
      [](auto& item) {
        // The sub-types count whatever the main type is, and items of the QICHONG type count
        // whatever their sub-type is.
        return IsOneOf(item.SubType, {5, 6, kWing, 202, 203, 204, 205, 206, 207, 209, 501}) ||
               IsOfType(item, BIGTYPE::BIGTYPE_QICHONG);
      },
      true);
}

BagDataManager::List BagDataManager::GetAllItems() {
  SCRIPTED(BagDataManager, GetAllItems);
  return Where(
      [](auto& item) {
        // Returns at once, so for this main type the sub-type alone decides. Personal boards have
        // their own list in GetPersonalBoardItems.
        if (IsOfType(item, BIGTYPE::BIGTYPE_ITEM)) return item.SubType != kPersonalBoard;
        return IsOfType(item, BIGTYPE::BIGTYPE_BOX) || IsOfType(item, BIGTYPE::BIGTYPE_PET) ||
               IsOfType(item, BIGTYPE::BIGTYPE_LIWU) || IsOfType(item, BIGTYPE::BIGTYPE_RANDOM);
      },
      true);
}

BagDataManager::List BagDataManager::GetHairItems() {
  SCRIPTED(BagDataManager, GetHairItems);
  return ItemsOfSubTypes({1}, true);
}
BagDataManager::List BagDataManager::GetCoatItems() {
  SCRIPTED(BagDataManager, GetCoatItems);
  return ItemsOfSubTypes({2}, true);
}
BagDataManager::List BagDataManager::GetPantItems() {
  SCRIPTED(BagDataManager, GetPantItems);
  return ItemsOfSubTypes({3}, true);
}
BagDataManager::List BagDataManager::GetShoesItems() {
  SCRIPTED(BagDataManager, GetShoesItems);
  return ItemsOfSubTypes({4}, true);
}
BagDataManager::List BagDataManager::GetSuitItems() {
  SCRIPTED(BagDataManager, GetSuitItems);
  // Sub-type 0 alone is not enough: UpdateBagItem puts an entry in the bag whatever its type, so
  // fragments are ruled out here.
  return Where([](auto& item) { return item.SubType == 0 && !IsOfType(item, BIGTYPE::BIGTYPE_FRAG); }, true);
}
BagDataManager::List BagDataManager::GetFaceItems() {
  SCRIPTED(BagDataManager, GetFaceItems);
  return ItemsOfSubTypes({5, 209}, true);
}
BagDataManager::List BagDataManager::GetBodyItems() {
  SCRIPTED(BagDataManager, GetBodyItems);
  return Where(
      [](auto& item) {
        return IsOneOf(item.SubType, {6, 202, 203, 204, 205, 206}) || IsOfType(item, BIGTYPE::BIGTYPE_PET);
      },
      true);
}
BagDataManager::List BagDataManager::GetRingItems() {
  SCRIPTED(BagDataManager, GetRingItems);
  return ItemsOfSubTypes({207}, true);
}
BagDataManager::List BagDataManager::GetWingItems() {
  SCRIPTED(BagDataManager, GetWingItems);
  return ItemsOfSubTypes({kWing}, true);
}

BagDataManager::List BagDataManager::GetAllFragmentItems() {
  SCRIPTED(BagDataManager, GetAllFragmentItems);
  // Sorts a copy, which leaves the order of the store itself unchanged.
  List all = fragments.entries;
  Sort(all, [this](auto& a, auto& b) { return CompareByUse(a, b); });
  return all;
}

BagDataManager::List BagDataManager::GetBadgeItems() {
  SCRIPTED(BagDataManager, GetBadgeItems);
  return ItemsOfSubTypes({208}, false);
}
BagDataManager::List BagDataManager::GetFunctionItems() {
  SCRIPTED(BagDataManager, GetFunctionItems);
  return Where(
      [](auto& item) {
        // The excluded sub-types are listed elsewhere: 302, 307 and 308 by GetPackageItems, 330 by
        // GetSkinColorItems, and personal boards by their own method. Keep these in step when
        // moving a sub-type.
        return IsOfType(item, BIGTYPE::BIGTYPE_ITEM) &&
               !IsOneOf(item.SubType, {302, 307, 308, 330, kPersonalBoard});
      },
      false);
}
BagDataManager::List BagDataManager::GetSkinColorItems() {
  SCRIPTED(BagDataManager, GetSkinColorItems);
  return ItemsOfSubTypes({330}, false);
}
BagDataManager::List BagDataManager::GetGiftItems() {
  SCRIPTED(BagDataManager, GetGiftItems);
  return Where([](auto& item) { return IsOfType(item, BIGTYPE::BIGTYPE_LIWU); }, false);
}
BagDataManager::List BagDataManager::GetWawaItems() {
  SCRIPTED(BagDataManager, GetWawaItems);
  return Where([](auto& item) { return IsOfType(item, BIGTYPE::BIGTYPE_WAWA); }, false);
}
BagDataManager::List BagDataManager::GetPackageItems() {
  SCRIPTED(BagDataManager, GetPackageItems);
  return Where(
      [](auto& item) {
        return (IsOfType(item, BIGTYPE::BIGTYPE_ITEM) && IsOneOf(item.SubType, {302, 307, 308})) ||
               IsOfType(item, BIGTYPE::BIGTYPE_RANDOM);
      },
      false);
}
BagDataManager::List BagDataManager::GetRoomPresentItems() {
  SCRIPTED(BagDataManager, GetRoomPresentItems);
  return ItemsOfSubTypes({602}, false);
}
BagDataManager::List BagDataManager::GetOtherPresentItems() {
  SCRIPTED(BagDataManager, GetOtherPresentItems);
  return ItemsOfSubTypes({603}, false);
}
BagDataManager::List BagDataManager::GetInterativeItems() {
  SCRIPTED(BagDataManager, GetInterativeItems);
  return ItemsOfSubTypes({323}, false);
}
BagDataManager::List BagDataManager::GetMountItems() {
  SCRIPTED(BagDataManager, GetMountItems);
  // Mounts and thrones share one main type, so the sub-type tells this list from that of
  // GetBaozuoItems.
  return Where([](auto& item) { return IsOfType(item, BIGTYPE::BIGTYPE_QICHONG) && item.SubType == kMount; },
               false);
}
BagDataManager::List BagDataManager::GetBaozuoItems() {
  SCRIPTED(BagDataManager, GetBaozuoItems);
  return Where([](auto& item) { return IsOfType(item, BIGTYPE::BIGTYPE_QICHONG) && item.SubType == kThrone; },
               false);
}
BagDataManager::List BagDataManager::GetPersonalBoardItems() {
  SCRIPTED(BagDataManager, GetPersonalBoardItems);
  return ItemsOfSubTypes({kPersonalBoard}, false);
}

// Always empty: the bag never holds items of these kinds.
BagDataManager::List BagDataManager::GetEffectItems() {
  SCRIPTED(BagDataManager, GetEffectItems);
  return {};
}
BagDataManager::List BagDataManager::GetActionItems() {
  SCRIPTED(BagDataManager, GetActionItems);
  return {};
}
BagDataManager::List BagDataManager::GetPetsItems() {
  SCRIPTED(BagDataManager, GetPetsItems);
  return {};
}

// Returns the shared Item records of the coupons held, not bag entries, so the numbers are not
// included. They come in bag order, and an entry counts even if its number is 0.
std::vector<std::shared_ptr<Item>> BagDataManager::GetCutoffItems() {
  SCRIPTED(BagDataManager, GetCutoffItems);
  auto coupons = ItemDataManager::Instance().GetItems(static_cast<int>(BIGTYPE::BIGTYPE_ITEM), kCoupon);
  std::vector<std::shared_ptr<Item>> owned;
  for (auto& entry : bag.entries)
    for (auto& coupon : coupons)
      if (coupon->ID == entry.ID) owned.push_back(coupon);
  return owned;
}

// Three-way comparison that puts worn items first: if only `left` is worn, the result is 0 - 1 =
// -1, and if only `right` is, it is 1. Two worn or two unworn items give 0, which leaves their
// order to Sort.
int BagDataManager::CompareByUse(BagData left, BagData right) {
  SCRIPTED(BagDataManager, CompareByUse, left, right);
  auto self = RoleManager::Instance().SelfData();
  auto isUsed = [&](int id) {
    // Without data of the player nothing counts as worn, so all items compare equal. ID 0 is never
    // worn, even if the avatar list contains a 0.
    return self && id != 0 && std::find(self->Avatar.begin(), self->Avatar.end(), id) != self->Avatar.end();
  };
  return isUsed(right.ID) - isUsed(left.ID);
}
