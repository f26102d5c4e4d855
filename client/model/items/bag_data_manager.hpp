#pragma once
#include "client/core/singleton.hpp"
#include "client/model/items/item.hpp"

namespace Qm {
struct PacketItemInfo;
}

// How much the player owns of an item: a count or, for timed items, the expiry as server time in seconds.
// Rewards have days instead. -1, or an expiry at least five years ahead, means for ever.
struct BagData {
  int ID = 0;
  std::int64_t Number = 0;
  bool operator==(const BagData&) const = default;
};

// The client's copy of the player's bag. Updated from the server's answers. Worn items come first in sorted
// lists.
class BagDataManager : public Singleton<BagDataManager> {
 public:
  using List = std::vector<BagData>;
  int BagLimit = 0;  // entries that the bag may hold

  void ResetBag(std::vector<std::shared_ptr<Qm::PacketItemInfo>> items);
  bool UpdateBagItem(BagData data);  // true for a new entry
  void UseItem(int id, unsigned num);
  void RemoveItem(int id);
  bool CheckBagExtends(int addCount);  // true if `addCount` more would not fit
  bool RewardIsInMail();               // true if the current answer's reward was mailed, as the bag was full
  int Size() const { return static_cast<int>(bag.size()); }
  int FragmentSize() const { return static_cast<int>(fragments.size()); }

  bool IsContainsThisItemById(int id);
  BagData GetBagItem(int id);
  BagData GetBagFragmentItem(int id);
  bool CheckHasItem(int id);
  int GetItemNum(int id);
  int GetFragmentItemNum(int id);
  std::string CountItem(int id);
  bool CheckHasItemType(int type);
  int GetForeverWingCount();
  int GetItemsCountBySubType(int subType);

  List GetAllBagItems();
  List GetAllDressItems();
  List GetAllDecorationItems();
  List GetAllItems();
  List GetHairItems();
  List GetCoatItems();
  List GetPantItems();
  List GetShoesItems();
  List GetSuitItems();
  List GetFaceItems();
  List GetBodyItems();
  List GetRingItems();
  List GetWingItems();
  List GetAllFragmentItems();
  List GetBadgeItems();
  List GetFunctionItems();
  List GetSkinColorItems();
  List GetGiftItems();
  List GetWawaItems();
  List GetPackageItems();
  List GetRoomPresentItems();
  List GetOtherPresentItems();
  List GetInterativeItems();
  List GetMountItems();
  List GetBaozuoItems();
  List GetPersonalBoardItems();
  List GetEffectItems();
  List GetActionItems();
  List GetPetsItems();
  std::vector<std::shared_ptr<Item>> GetCutoffItems();  // discount coupons

  int CompareByUse(BagData left, BagData right);

 private:
  struct Store {  // in insertion order
    List entries;
    BagData* Find(int id);
    void Set(BagData data);
    void Remove(int id);
    std::size_t size() const { return entries.size(); }
  };
  template <class F>
  List Where(F test, bool sorted);
  List ItemsOfSubTypes(std::initializer_list<int> subTypes, bool sorted);

  Store bag, fragments;
};
