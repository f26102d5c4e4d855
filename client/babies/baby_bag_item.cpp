/*
 * Runs one row of the babies' bag, where a tap opens the item tip or hands a garment to the
 * _OnSelect callback. The row does not know which outfit is being tried on, so RefreshSelect asks
 * by message and reads the reply from a nested Args. OnClick sends MA_BagItemEquip after the
 * callback has changed the outfit, and the rows that began listening in Wake then recompute their
 * marks.
 */
#include "client/babies/baby_bag_item.hpp"

#include "client/core/helper.hpp"
#include "client/core/spans.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/babies/baby_texts.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_effect.hpp"

CLASS(BabyBagItem, LuaBehaviour);
FIELDS(BabyBagItem, icon, name, leftTime, EquipedLabel, starlabel, hasEquip, select, male, femal, star,
       _OnSelect, _BagData, _BabyAvatarData, _ItemData, _ShowBtn, qualitySpr, soundEffect, m_babyid);
MAY_BE_NONE(BabyBagItem, _BabyAvatarData);

namespace {
constexpr int kDaysText = 167, kHoursText = 168, kMinutesText = 169;
}  // namespace

void BabyBagItem::Wake() {
  LuaBehaviour::Wake();
  qualitySpr = Helper::GetElement<Sprite>(node, "qualitySpr");
  soundEffect = node->Get<SoundEffect>();
  Listen(MH_Baby, MA_BagItemEquip, {this, &BabyBagItem::RefreshSelect});
}

void BabyBagItem::SetData(BagData data, MethodCallback2 onSelect, int babyid) {
  SCRIPTED(BabyBagItem, SetData, data, onSelect, babyid);
}

// Tries on the first owned garment with this item code that fits the baby, or tells why none does.
void BabyBagItem::OnClick() {
  const auto baby = m_babyid ? BabyManager::Instance().GetBaby(m_babyid) : nullptr;
  if (!BabyManager::IsGarment(*_ItemData) || !baby) {
    Qm::UIManager::OpenWindow(NameOf(UINames::ItemTip), {false, std::shared_ptr<Item>(_ItemData), Value()});
    return;
  }
  // Keeps the reason of the last copy that failed. With two copies needing stage 3, the first on
  // the other baby, and a baby at stage 2, the tip is kTooYoung. If no copy is owned it stays 0
  // and no tip appears.
  int refusal = 0;
  for (auto& garment : BabyManager::Instance().babyAvatars) {
    if (garment->itemcode != _ItemData->ID) continue;
    // A copy already on this baby passes, so a second tap still reaches the callback, which can
    // take it off.
    if (garment->babyid && garment->babyid != m_babyid) {
      refusal = Texts::kOtherBabyWearsIt;
    } else if (_ItemData->Gender != Gender::Both &&
               static_cast<int>(_ItemData->Gender) != static_cast<int>(baby->gender)) {
      refusal = Texts::kDoesNotSuit;
    } else if (baby->evol < _ItemData->Value) {
      refusal = Texts::kTooYoung;
    } else {
      if (_OnSelect) _OnSelect(std::shared_ptr<Item>(_ItemData));
      ClientMsgDispatcher::Instance().Dispatch(MH_Baby, MA_BagItemEquip, {});
      return;
    }
  }
  if (refusal) TopUI::Instance().ShowTip(refusal);
}

std::string BabyBagItem::GetTimeText(unsigned seconds) {
  SCRIPTED(BabyBagItem, GetTimeText, seconds);
  return Spans::FormatInTwoUnits(seconds, kDaysText, kHoursText, kMinutesText);
}

void BabyBagItem::RefreshSelect(Args pars) {
  SCRIPTED(BabyBagItem, RefreshSelect, pars);
  if (!_ItemData || !BabyManager::IsGarment(*_ItemData)) return;
  const Args answer{false};  // the window sets it to true if the baby wears the item
  // The reply is read right after this call, so a listener has to answer during it; without an
  // answer the garment counts as not worn.
  ClientMsgDispatcher::Instance().Dispatch(MH_Baby, MA_BabyAvatarSelect, {_ItemData->ID, answer});
  const bool isOn = answer.Get<bool>(0);
  const bool isOnTheOther =
      !isOn && std::ranges::any_of(BabyManager::Instance().babyAvatars, [this](auto& garment) {
        return garment->itemcode == _ItemData->ID && garment->babyid && garment->babyid != m_babyid;
      });
  hasEquip->SetActive(isOn || isOnTheOther);
  hasEquip->Need<Sprite>()->SetColor(isOnTheOther ? Color{0, 0, 0, 1} : Color{});
}
