/*
 * Shows an item on a shop shelf and marks the cell while the item is tried on. ShowItem() stores
 * the item that the other methods work on and has to come first. A tap goes through Choose(),
 * which runs the shop's callback and then sends news that makes listening cells renew their marks
 * in OnRefreshSelect(). The functions at the end word amounts and work out charm for other shop
 * code too.
 */
#include "client/shop/shelves/shelf_cell.hpp"

#include "client/core/texts.hpp"
#include "client/model/items/item.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/world/avatar/fitting_room.hpp"
#include "engine/widgets/second_taps.hpp"

using enum Qm::BIGTYPE;

CLASS(ShelfCell, LuaBehaviour);
FIELDS(ShelfCell, itemName, MeiliLab, qualitySpr, preview, effect, select, MeiliGo, soundEffect, _ItemData);

namespace {

constexpr int kOwnedForGood = 176;
constexpr int kFineQuality = 3, kWithoutTip = 919, kSkin = 330;
constexpr unsigned kClothSound = 2023, kThingSound = 2022;

bool IsOneOf(const Item& item, std::initializer_list<Qm::BIGTYPE> types) {
  return std::ranges::count(types, static_cast<Qm::BIGTYPE>(item.Type));
}

}  // namespace

void ShelfCell::Wake() {
  LuaBehaviour::Wake();
  MeiliGo = node->Find("meiliSpr");
  MeiliLab = Helper::GetElement<Label>(node, "meiliSpr/Label");
  soundEffect = node->Get<SoundEffect>();
  Listen(MH_ShopItemSelect, MA_ShopItemSelect, {this, &ShelfCell::OnRefreshSelect});
}

void ShelfCell::ShowItem(int code, std::int64_t amount) {
  SCRIPTED(ShelfCell, ShowItem, code, amount);
  _ItemData = ItemCell::ThingOf(code);
  itemName->SetText(_ItemData->Name);
  MeiliGo->SetActive(_ItemData->Charm != 0);
  MeiliLab->SetText(std::to_string(CharmOf(*_ItemData, amount)));
  soundEffect->soundID = IsOneOf(*_ItemData, {BIGTYPE_AVATAR}) ? kClothSound : kThingSound;
  ItemPicture::Show(preview.get(), _ItemData);
  Helper::SetShopItemQuality(qualitySpr.get(), _ItemData->Quality);
  Shine(false);
  // Cleared first because OnRefreshSelect() leaves the mark alone when the fitting room has no
  // answer, and a reused cell would keep the mark of its former item.
  select->SetActive(false);
  OnRefreshSelect(nullptr);
}

std::string ShelfCell::AmountOf(std::int64_t amount) {
  SCRIPTED(ShelfCell, AmountOf, amount);
  return AmountText(*_ItemData, amount);
}

void ShelfCell::Shine(bool on) {
  SCRIPTED(ShelfCell, Shine, on);
  // Without an item, or with one of lower quality or another type, even Shine(true) hides the
  // effect.
  if (on && _ItemData && _ItemData->Quality >= kFineQuality &&
      IsOneOf(*_ItemData, {BIGTYPE_AVATAR, BIGTYPE_PET}))
    effect->ShowEffect(0);
  else
    effect->HideEffect();
}

void ShelfCell::Choose(const MethodCallback2& onSelect) {
  // A copy, because the callback may give the cell another item, and the news must still name the
  // one that was tapped.
  const auto item = _ItemData;
  if (!item) return;
  SecondTaps::Ignore();  // a double tap must not take the item off
  if (!IsOneOf(*item, {BIGTYPE_AVATAR, BIGTYPE_PET, BIGTYPE_ALL, BIGTYPE_QICHONG, BIGTYPE_AVPET,
                       BIGTYPE_BABY_AVATAR}) &&
      item->SubType != kWithoutTip && item->SubType != kSkin)
    OnShowTips();
  // The callback runs before the news, so the cells renew their marks from the state it has left.
  if (onSelect) onSelect(item);
  ClientMsgDispatcher::Instance().Dispatch(MH_ShopItemSelect, MA_ShopItemSelect, {item->ID});
}

void ShelfCell::OnShowTips() {
  SCRIPTED(ShelfCell, OnShowTips);
  Qm::UIManager::OpenWindow("ItemTip", {false, _ItemData, Value()});
}

void ShelfCell::OnRefreshSelect(Args obj) {
  SCRIPTED(ShelfCell, OnRefreshSelect, obj);
  if (!_ItemData) return;
  if (IsOneOf(*_ItemData, {BIGTYPE_BABY_AVATAR})) {
    // A listener puts its reply into `answer`, which is read as soon as Dispatch() returns.
    // Without a reply it stays false and the mark goes off.
    const Args answer{false};  // only the baby's shop knows what the baby wears
    ClientMsgDispatcher::Instance().Dispatch(MH_ShopItemSelect, MA_ShopItemSelectCheck,
                                             {_ItemData->ID, answer});
    return select->SetActive(answer.Get<bool>(0));
  }
  if (auto isOn = FittingRoom::IsTriedOn(_ItemData)) select->SetActive(*isOn);
}

std::string AmountText(const Item& item, std::int64_t amount, int piecesText) {
  // Counted items show at least 1, so 0 reads as one piece. For the rest the amount is in days and
  // -1 means for good.
  if (item.BagType == static_cast<unsigned>(BagType::NUM))
    return Format(Helper::GetLanguage(piecesText), std::max<std::int64_t>(amount, 1));
  return amount == -1 ? Helper::GetLanguage(Texts::kForEver)
                      : Format(Helper::GetLanguage(Texts::kForDays), amount);
}

int CharmOf(const Item& item, std::int64_t amount) {
  constexpr int kLentShare = 5;
  const bool isLent = item.BagType == static_cast<unsigned>(BagType::TIME) && amount != -1;
  // Lent items keep a fifth of their charm, rounded down: 12 becomes 2. Counted items and those
  // for good keep all of it.
  return isLent ? item.Charm / kLentShare : item.Charm;
}

bool TellIfOwnedForGood(const Item& item) {
  if (!ItemCell::IsOwnedForGood(item.ID)) return false;
  Box::Tell("shop_owned", Format(Helper::GetLanguage(kOwnedForGood), item.Name));
  return true;
}
