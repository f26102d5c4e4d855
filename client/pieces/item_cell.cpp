/*
 * Shows an item, given by its code, in a cell or a tip, and tells whether the player owns it. Show
 * and ShowTip both start from ThingOf, so that a code missing from the item tables still gets a
 * name and a picture. The ownership checks read the tables directly: Has picks a check by the
 * item's type and falls back on IsOwnedForGood, which uses LastsForEver for timed items.
 */
#include "client/pieces/item_cell.hpp"

#include "client/core/texts.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/item_picture.hpp"

CLASS(ItemCell, Object);

namespace {
// 1825 days of 86,400 seconds; leap days are not counted.
constexpr std::int64_t kFiveYears = 157'680'000;

bool IsTimed(const Item& item) { return item.BagType == static_cast<unsigned>(BagType::TIME); }

// The text depends on the kind of item: a count of -1 reads "for ever" on a timed item but "1" on
// another.
std::string Amount(const Item& item, std::int64_t count) {
  if (!count) return {};
  if (!IsTimed(item)) return std::to_string(std::max<std::int64_t>(count, 1));
  return count < 0 ? Helper::GetLanguage(Texts::kForEver) : Format(Helper::GetLanguage("time_days"), count);
}

}  // namespace

std::shared_ptr<Item> ItemCell::ThingOf(int code) {
  SCRIPTED_STATIC(ItemCell, ThingOf, code);
  auto item = ItemDataManager::Instance().GetItem(code);
  // An ID of 0 means that the tables lack the item. Code 0 is returned as it is, without the
  // parcel's data.
  if (item->ID || !code) return item;
  item->ID = code;
  item->Type = static_cast<int>(Qm::BIGTYPE::BIGTYPE_BOX);
  item->Quality = 1;
  item->Name = Helper::GetLanguage("item_new");
  item->Tip = Helper::GetLanguage("item_new_tip");
  item->Avatar = "present_plum";
  return item;
}

void ItemCell::Show(Node* cell, int code, std::int64_t count) {
  SCRIPTED_STATIC(ItemCell, Show, cell, code, count);
  auto item = ThingOf(code);
  Helper::SetCommomItemQuality(Ref(cell)->Need<Sprite>(), std::clamp(item->Quality, 1, 4));
  Node* icon = cell->Need("Icon");
  icon->SetActive(!item->Avatar.empty());
  if (!item->Avatar.empty()) ItemPicture::Show(icon->Need<Image>(), item);
  cell->Need("Count")->Need<Label>()->SetText(Amount(*item, count));
}

void ItemCell::ShowTip(int code) {
  SCRIPTED_STATIC(ItemCell, ShowTip, code);
  auto item = ThingOf(code);
  Qm::UIManager::OpenWindow("ItemTipCenter", {item->Name, item->Tip, false, Value()});
}

bool ItemCell::LastsForEver(std::int64_t expiry) {
  SCRIPTED_STATIC(ItemCell, LastsForEver, expiry);
  return expiry == -1 || expiry >= Client::Instance().ServerTime() + kFiveYears;
}

// For a timed item the bag's Number serves as the expiry. An untimed item that is no garment gives
// false, however many the bag holds.
bool ItemCell::IsOwnedForGood(int code) {
  SCRIPTED_STATIC(ItemCell, IsOwnedForGood, code);
  const auto item = ItemDataManager::Instance().GetItem(code);
  if (BabyManager::IsGarment(*item)) return BabyManager::Instance().GetBabyAvatar(code) != nullptr;
  return IsTimed(*item) && LastsForEver(BagDataManager::Instance().GetBagItem(code).Number);
}

bool ItemCell::Has(int code) {
  SCRIPTED_STATIC(ItemCell, Has, code);
  constexpr int kSkin = 330;
  const auto item = ItemDataManager::Instance().GetItem(code);
  if (item->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_AVPET))
    return PetManager::Instance().petExist(code);
  if (item->SubType == kSkin)
    return RoleManager::Instance().SelfData()->DefaultColor() == code ||
           BagDataManager::Instance().CheckHasItem(code);
  return IsOwnedForGood(code);
}
