#pragma once
#include "client/model/items/item.hpp"
#include "client/model/shop/shop_item.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// What the boxes about one thing share: its picture and name, how many, and what they cost. The template's
// part is content/ui/items/item_box.tmpl.
class ItemBox : public UIWindow {
 public:
  void OnInit() override;
  void onBtnUpClicked();
  void onBtnDownClicked();
  void onBtnCloseClicked();
  virtual void refreshLabels();

  Held<Item> item;
  Held<ShopItem> shopItem;  // none: it has no price
  int currentNum = 1;

 protected:
  virtual std::int64_t Most() const { return INT32_MAX; }
  static std::string Info(const std::string& path) { return "Mask/Board/Information/" + path; }
  void SetText(const std::string& path, const std::string& text);
  void ShowItem(const char* sentence);  // the name of the label for it
  std::int64_t Price() const { return std::int64_t{shopItem->Cost} * currentNum; }
};

namespace Prices {
// The texts that tell of too little gold and of too few diamonds.
struct Shortage {
  int gold, diamonds;
};
constexpr Shortage kInShops{27, 28}, kInBoxes{9133, 9132};

bool CanPay(CostType money, std::int64_t price, Shortage texts);  // tells the player when not
}  // namespace Prices

// Fills the piece UI/items/price.
class PriceTag : public Object {
 public:
  static void Show(Node* tag, CostType money, std::int64_t amount);
};

// A window's own purchase, among the answers to everybody's.
class Purchase {
 public:
  void Ask(int shopID, int count);  // nothing while the last one is unanswered
  bool IsGranted(const Bytes& answer);

 private:
  int shopID = 0;
  double waitsUntil = 0;
};
