#pragma once
#include "client/model/items/item.hpp"
#include "client/model/shop/shop_item.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// Base of boxes for a single item: picture, name, count and price. The template's part is
// content/ui/items/item_box.tmpl.
class ItemBox : public UIWindow {
 public:
  void OnInit() override;
  void onBtnUpClicked();
  void onBtnDownClicked();
  void onBtnCloseClicked();
  virtual void refreshLabels();

  Held<Item> item;
  Held<ShopItem> shopItem;  // none: the item has no price
  int currentNum = 1;

 protected:
  virtual std::int64_t MaxCount() const { return INT32_MAX; }
  static std::string Info(const std::string& path) { return "Mask/Board/Information/" + path; }
  void SetText(const std::string& path, const std::string& text);
  void ShowItem(const char* sentence);  // `sentence`: the tip's label
  // When buying, `currentNum` counts packs; SendBox overrides it to count pieces.
  virtual std::int64_t Pieces() const { return currentNum * (shopItem ? shopItem->Pieces() : 1); }
  std::int64_t Price() const;
};
