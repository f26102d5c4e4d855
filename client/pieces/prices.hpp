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
}  // namespace Prices

// Fills the piece UI/items/price.
class PriceTag : public Object {
 public:
  static void Show(Node* tag, CostType money, std::int64_t amount);
};

// Fills the pieces `one_cost` and `two_costs`, which lie side by side as "OneCost" and "Cost".
class CostDisplay : public Object {
 public:
  static void Show(Node* parent, std::int64_t gold, std::int64_t diamonds);
};

// A window's own purchase, among the answers to everybody's.
class Purchase {
 public:
  void Ask(int shopID, int count);  // nothing while the last one is unanswered
  bool IsGranted(const Bytes& answer);

 private:
  void MakeUpAnswer();
  int shopID = 0, gold = 0, diamonds = 0;  // what was in the purse before
  double waitsUntil = 0;
};
