#pragma once
#include "client/core/singleton.hpp"
#include "client/model/shop/shop_item.hpp"

ENUM(GiftType, Special = 602, Normal = 603);

struct GiftEffectData {
  GiftEffectData() = default;
  GiftEffectData(std::string name, bool random) : Name(std::move(name)), Random(random) {}
  bool operator==(const GiftEffectData&) const = default;
  std::string Name;
  bool Random = false;
};

struct GiftItem {
  unsigned ID = 0, Cost = 0, Amount = 0, Discount = 0;
  bool Sale = false;
  std::string Name;
  GiftType Type = GiftType::Normal;
  ::CostType CostType = ::CostType::Gold;
  GiftEffectData Effect;
  int Health = 0, Popularity = 0;
};

// A catalogue of presents that the client keeps for the scripts.
class GiftManager : public Singleton<GiftManager> {
 public:
  using Gift = std::shared_ptr<GiftItem>;
  void Initialize();          // implemented in Lua
  void addGift(Gift item);    // throws if the id is taken
  Gift GetItem(unsigned id);  // throws for an unknown id
  std::vector<Gift> Items();

 private:
  std::map<unsigned, Gift> mItems;
};
