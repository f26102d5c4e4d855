/*
 * Keeps one count, `currentNum`, behind the plus and minus buttons and redraws the number and
 * price from it. A derived window sets `item`, `shopItem` and the count, then calls ShowItem,
 * which fills the box and ends in refreshLabels.
 */
#include "client/items/item_box.hpp"

#include "client/pieces/item_picture.hpp"
#include "client/pieces/prices.hpp"

CLASS(ItemBox, UIWindow);
FIELDS(ItemBox, item, shopItem, currentNum);

void ItemBox::OnInit() {
  SCRIPTED(ItemBox, OnInit);
  OnTap("Mask", {this, &ItemBox::onBtnCloseClicked});
  OnTap("Mask/Board/Background/btn_close", {this, &ItemBox::onBtnCloseClicked});
  OnTap(Info("Number/btn_up"), {this, &ItemBox::onBtnUpClicked});
  OnTap(Info("Number/btn_down"), {this, &ItemBox::onBtnDownClicked});
}

void ItemBox::onBtnUpClicked() {
  SCRIPTED(ItemBox, onBtnUpClicked);
  // At the limit a tap changes nothing; ItemBuyWindow stops at 100.
  if (currentNum < MaxCount()) ++currentNum;
  refreshLabels();
}

void ItemBox::onBtnDownClicked() {
  SCRIPTED(ItemBox, onBtnDownClicked);
  if (currentNum > 1) --currentNum;
  refreshLabels();
}

void ItemBox::onBtnCloseClicked() {
  SCRIPTED(ItemBox, onBtnCloseClicked);
  Qm::UIManager::CloseWindow(Name(), true);
}

void ItemBox::refreshLabels() {
  SCRIPTED(ItemBox, refreshLabels);
  SetText("Number/lab_num", std::to_string(Pieces()));
  if (shopItem) PriceTag::Show(GetChild(Info("Price")), shopItem->CostType, Price());
}

// Needs a `shopItem`, so refreshLabels checks it first. With 10 pieces to a pack and a count of 3,
// the price covers 30 pieces.
std::int64_t ItemBox::Price() const { return shopItem->Cost * shopItem->PacksNeededFor(Pieces()); }

void ItemBox::SetText(const std::string& path, const std::string& text) {
  GetChildComponent<Label>(Info(path))->SetText(text);
}

void ItemBox::ShowItem(const char* sentence) {
  SetText("lab_name", item->Name);
  // Tips hold a line break as a backslash and an n, turned here into a real one.
  SetText(sentence, Replace(item->Tip, "\\n", "\n"));
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>(Info("Item")), item->Quality);
  if (!item->Avatar.empty()) ItemPicture::Show(GetChildComponent<Image>(Info("Item/tex_icon")), item);
  GetChild(Info("Price"))->SetActive(shopItem != nullptr);
  refreshLabels();
}
