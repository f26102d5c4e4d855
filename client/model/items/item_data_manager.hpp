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

  void AddItem(std::shared_ptr<Item> item);  // takes the place of an older one with its code
  void Clear();

  std::shared_ptr<Item> GetItem(int id);  // never absent: an unknown code gives an empty item, and a log line
  Items GetItems(int bigType, int smallType);
  Items All();
  Items GetPropItems();  // room props
  bool IsPropItem(int itemCode);
  Items GetPetFoodItems();
  Items GetGroupItems(int group);  // the variants of one thing

  static Gender CheckGender(int id);
  static int GetMicrophone(Gender gender);
  static int GetDefulatFace(Gender gender);
  static std::string GetPlayerNameColorStr();
  static std::string GetQualityColorStr(int quality);

  void SetUseItemCount(int count);
  int GetUseItemCount();
  int useItemCount = 1;
  // The arrival of a normal present in a room.
  void showNormalPresentEff(int itemCode, int itemCnt, Object* effWindow);

 private:
  std::unordered_map<int, std::shared_ptr<Item>> items;
  std::vector<int> order;  // codes in the order in which they came
  std::map<std::pair<int, int>, Items> classify;

  template <class F>
  Items Where(F test) const;
};
