#pragma once
#include "client/model/player/role_parts.hpp"
#include "engine/base/object.hpp"
#include "engine/base/value.hpp"

ENUM(BagType, NUM = 1, TIME = 2);  // how the bag stores an item: count, or expiry time

// Item codes used by features.
ENUM(ItemID, ExpressingLoveCard = 100005, WeddingCard = 100006, CoupleDivorceCard = 100007,
     BagExpansionCard = 100008, ChangeNameCard = 100030, GuildNameCard = 100033, NormalBanner = 100017,
     SuperBanner = 100018, ConfessionBanner = 100020, BirthBanner = 100019, HolidayBanner = 100021,
     ChristmasBanner = 100022, LoverBanner = 100023, LargeHorn = 100004, SmallHorn = 100051);

// One entry of the catalogue: anything that a player can own, wear, use, give or win. The scripts fill it;
// the client only reads.
class Item : public Object {
 public:
  int ID = 0;
  bool Heel = false;
  int Type = 0;     // Qm.BIGTYPE
  int SubType = 0;  // within the big type; RolePart for avatar parts 0 to 6
  unsigned Level = 0;
  std::string Name;
  std::string Avatar;  // name of its picture and its model
  int Site = 0;        // place among the 61 parts of an avatar
  ::Gender Gender = ::Gender::None;
  std::string Tip;
  std::vector<int> SubItems, SubItemNums;  // contents of a package
  std::string Halo;                        // clips of giver and receiver, "a#b"; for toys, of the baby
  unsigned BagType = 0;
  bool CanDelete = false;
  int ActiveOpen = 0;  // 2: a room prop
  int Quality = 0;
  int Value = 0, Value2 = 0;  // meaning depends on the kind: popularity, seats, feed points ...
  int EffectItem = 0;
  int Charm = 0;
  std::string UseTips;
  bool CanFly = false;
  bool IsLoverCoat = false;
  int LoverCoat = 0;
  int SwimSuit = 0;
  int Group = 0;                                                       // shared by variants of one item
  std::vector<std::pair<std::string, std::string>> bindings, effects;  // in text order

  void SetTip(std::string tip);
  void SetBinding(std::string binding,
                  std::string halo);  // `binding`: "model*bone|model*bone", or one bone for its own model
  void SetEffectInfo(std::string effect);
  std::map<std::string, std::string> BindingInfo() const { return {bindings.begin(), bindings.end()}; }
  std::map<std::string, std::string> EffectInfo() const { return {effects.begin(), effects.end()}; }
};
