#pragma once
#include "client/core/singleton.hpp"
#include "client/model/items/item.hpp"

// The catalogue of all items, by code and by kind. The scripts fill it from the configuration.
class ItemDataManager : public Singleton<ItemDataManager> {
 public:
  using Items = std::vector<std::shared_ptr<Item>>;
  ItemDataManager();
  ~ItemDataManager() override;

  static constexpr int Microphone_Boy = 169, Microphone_Girl = 170, Face_Boy = 1000, Face_Girl = 1500;

  void AddItem(std::shared_ptr<Item> item);  // replaces an item with the same code
  void Clear();

  std::shared_ptr<Item> GetItem(int id);  // never null: an unknown code returns an empty item and is logged
  Items GetItems(int bigType, int smallType);
  Items All();
  Items GetPropItems();  // room props
  bool IsPropItem(int itemCode);
  Items GetPetFoodItems();
  Items GetGroupItems(int group);  // the variants of one item

  static Gender CheckGender(int id);
  static int GetMicrophone(Gender gender);
  static int GetDefulatFace(Gender gender);
  static std::string GetPlayerNameColorStr();
  static std::string GetQualityColorStr(int quality);

  void SetUseItemCount(int count);
  int GetUseItemCount();
  int useItemCount = 1;
  // Shows a normal present arriving in a room.
  void showNormalPresentEff(int itemCode, int itemCnt, Object* effWindow);

 private:
  std::unordered_map<int, std::shared_ptr<Item>> items;
  std::vector<int> order;  // codes in insertion order
  std::map<std::pair<int, int>, Items> classify;

  template <class F>
  Items Where(F test) const;
};
