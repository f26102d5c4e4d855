#pragma once
#include "engine/base/object.hpp"
#include "engine/base/value.hpp"

ENUM(CostType, Gold, Diamond, PARTRESERV2, PARTRESERV3, PARTRESERV4, PARTRESERV5, PARTRESERV6, PARTRESERV7);
ENUM(SaleStatus, Common, New, Hot, Effect, NewUser, PARTRESERV6, PARTRESERV7, PARTRESERV8, PARTRESERV9,
     PARTRESERV10);
ENUM(ShopClassification, SC_Hair, SC_Coat, SC_Pant, SC_Suit, SC_Shoes, SC_Package, SC_Function, SC_SKINCOLOR,
     SC_Gift, SC_Wing, SC_Mounts, SC_Baozuo, SC_Body, SC_Face, SC_Ring, SC_NoSale, SC_Fine, SC_Lovers,
     SC_Room_Present, SC_Other_Present, SC_Bapin_Present, SC_Interact, SC_Cloth, SC_Decorations, SC_Effect,
     SC_PersonalBoard, SC_BabyHair, SC_BabyBody, SC_BabyFace, SC_BabyWing, SC_Num);

// One offer for an item: a number of pieces or days for a price. Created by scripts.
class ShopItem : public Object {
 public:
  static constexpr int kNormalShop = 1, kBabyShop = 3;

  int ID = 0;  // item code; 0 in the placeholder
  int Cost = 0;
  bool Sale = false;       // true if it can be bought
  std::int64_t Times = 0;  // pieces, or days of a timed item; -1 forever
  int ShopID = 0;
  int Discount = 0;
  std::string Name;
  int NeedVipLv = 0;
  ::CostType CostType = ::CostType::Gold;
  SaleStatus Status = SaleStatus::Common;
  bool IsShow = false;  // true if shown on the shop's pages
  std::string Obtain;
  int ShopType = 0;
  int Order = 0;  // larger values come first

  // Counted items may come in packs.
  std::int64_t Pieces() const { return std::max<std::int64_t>(Times, 1); }
  std::int64_t PacksNeededFor(std::int64_t pieces) const { return (pieces - 1) / Pieces() + 1; }
};
