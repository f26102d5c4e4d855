#pragma once
// Shows and checks prices in the same way for all windows.
#include "client/core/texts.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/shop/shop_item.hpp"
#include "engine/objects/node.hpp"

namespace Prices {
// Text ids for too little gold and too few diamonds.
struct Shortage {
  int gold, diamonds;
};
constexpr Shortage kInShops{Texts::kTooLittleGold, Texts::kTooFewDiamonds},
    kInBoxes{Texts::kNotEnoughGold, Texts::kNotEnoughDiamonds};

bool CanPay(CostType money, std::int64_t price, Shortage texts);  // shows a tip if not
bool CanPay(std::int64_t diamonds, std::int64_t gold);            // for shop items
std::string CurrencyName(CostType money, std::int64_t price);     // the word after the price: "diamonds"
std::string PriceText(CostType money, std::int64_t price);        // "40 diamonds"
// An extra line when asking to buy and use `pieces` at once: names what is left of the packs, if any.
std::string UnusedPiecesNote(const ShopItem& offer, std::int64_t pieces = 1);
}  // namespace Prices

// Fills the piece UI/items/price.
class PriceTag : public Object {
 public:
  // True if `part` of a window shows a price: such shops close when prices change.
  static bool StandsIn(Node* part);
  static void Show(Node* tag, CostType money, std::int64_t amount);
};

// Fills the pieces `one_cost` and `two_costs`, which lie side by side as "OneCost" and "Cost".
class CostDisplay : public Object {
 public:
  static void Show(Node* parent, std::int64_t gold, std::int64_t diamonds);
};
