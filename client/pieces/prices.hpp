#pragma once
// What things cost: shown, checked and paid in the same way by every window.
#include "client/core/texts.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/shop/shop_item.hpp"
#include "engine/objects/node.hpp"

namespace Prices {
// The texts that tell of too little gold and of too few diamonds.
struct Shortage {
  int gold, diamonds;
};
constexpr Shortage kInShops{Texts::kTooLittleGold, Texts::kTooFewDiamonds},
    kInBoxes{Texts::kNotEnoughGold, Texts::kNotEnoughDiamonds};

bool CanPay(CostType money, std::int64_t price, Shortage texts);  // tells the player when not
bool CanPay(std::int64_t diamonds, std::int64_t gold);            // likewise, for goods of a shop
std::string NameOf(CostType money);                               // behind a number
std::string InWords(CostType money, std::int64_t price);          // "40 diamonds"
// Ends the question whether to buy and use so many on the spot: what else comes with them, in a line of its
// own.
std::string AboutRest(const ShopItem& offer, std::int64_t pieces = 1);
}  // namespace Prices

// Fills the piece UI/items/price.
class PriceTag : public Object {
 public:
  // Whether a price stands in a part of a window: when prices change, such windows close.
  static bool StandsIn(Node* part);
  static void Show(Node* tag, CostType money, std::int64_t amount);
};

// Fills the pieces `one_cost` and `two_costs`, which lie side by side as "OneCost" and "Cost".
class CostDisplay : public Object {
 public:
  static void Show(Node* parent, std::int64_t gold, std::int64_t diamonds);
};
