/*
 * Fills the parts of a wish's cell that several windows share, and collects a wish's goods for
 * making it again. ShowWishedItems passes five slots to ShowWishedItem, which turns the shop id at
 * that place into an item.
 */
#include "client/wishes/wish_cell.hpp"

#include "client/model/items/item_data_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/shop/cart/shop_selection.hpp"

void WishCell::ShowOwner(Node& cell, const Qm::WishInfo& wish) {
  RoleData::GetHeadIcon(wish.usersn, cell.Need("IconBg/Texture")->Need<Image>(), wish.icon, wish.url,
                        wish.md5);
  cell.Need("IconBg/Label_dengji")->Need<Label>()->SetText(Format("Lv.{0}", wish.level));
  cell.Need("IconBg/upSpr")->SetActive(wish.top);
}

void WishCell::ShowWishedItems(Node& cell, const Qm::WishInfo& wish) {
  for (std::size_t i = 0; i < kSlots; ++i) ShowWishedItem(*cell.Need(Format("Rewards/{0}", i + 1)), wish, i);
}

int WishCell::ShowWishedItem(Node& slot, const Qm::WishInfo& wish, std::size_t place) {
  auto& goods = wish.shopbatch->shopid;
  // A place past the end of the list or a shop id of 0 gives code 0: with two goods, places 2 to 4
  // hide their slots.
  const int code =
      place < goods.size() && goods[place] ? ShopDataManager::Instance().GetItem(goods[place])->ID : 0;
  slot.SetActive(code != 0);
  if (!code) return 0;
  auto item = ItemCell::ThingOf(code);
  ItemPicture::Show(slot.Need("Texture")->Need<Image>(), item);
  // Quality 0 is shown as 1, and 7 as 4.
  Helper::SetCommomItemQuality(slot.Need("qualitySpr")->Need<Sprite>(), std::clamp(item->Quality, 1, 4));
  return code;
}

void WishCell::OnTap(Node& cell, const char* button, bool isShown, Callback<void()> handler) {
  cell.Need(button)->SetActive(isShown);
  // Set replaces the former handler, so a cell that is filled again acts on its present wish.
  cell.Need(button)->Need<Button>()->onClick.Set(std::move(handler));
}

void WishCell::WishAgain(const Wish& wish) {
  ShopSelection goods;
  // Shop id 7 with count 2 becomes goods[7][2].
  for (std::size_t i = 0; i < wish->shopbatch->shopid.size(); ++i)
    goods[wish->shopbatch->shopid[i]][wish->shopbatch->buycnt.at(i)] = "";
  Qm::UIManager::OpenWindow("GoToWishWindow", {goods, wish});
}
