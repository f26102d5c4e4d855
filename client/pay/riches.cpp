/*
 * Drives the bar with gold, diamonds and hearts, along with the counters that at times take their
 * place. Role events and reconnects lead to Refresh, which updates the amounts, credits
 * regenerated hearts and triggers a sparkle on what has grown. Between events Update keeps the
 * heart countdown going by running the same heart calculation about once per second. The remaining
 * methods switch counters on and off for discount cards, claw machine tokens or a hearts-only
 * view.
 */
#include "client/pay/riches.hpp"

#include "client/core/amounts.hpp"
#include "client/core/texts.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/widgets/list_rows.hpp"

CLASS(Riches, RichesLabels);
FIELDS(Riches, nextTimeLabel, discountLab, wawajiLab, goldButton, diamondButton, physicalButton, discountBtn,
       wawajiBtn, goldiconButton, diamondiconButton, physicaliconButton, wawajiiconButton, physical,
       remainSec, currentOpType, BuyWaWaCount, whenExchanged, offeredPrice);

namespace {

constexpr int kAboutGold = 2265, kAboutDiamonds = 2266, kAboutHearts = 2267, kAboutDiscounts = 9301,
              kAboutTokens = 9358;

// Switches the label's parent node, so whatever else sits under it, such as an icon, appears and
// vanishes with the number.
void ShowCounter(const Ref<Label>& counter, bool shown) { counter->node->Parent()->SetActive(shown); }

void Explain(const Ref<Button>& button, const Box::Text& title, int text) {
  // Captures by copy, since the click comes long after this call has returned.
  button->SetClick([=] { Box::Tell(title, text); });
}

}  // namespace

Maybe<Riches> Riches::Instance() {
  return Helper::GetElement<Riches>(TopUI::Instance().node, "Riches/Riches");
}

void Riches::Wake() {
  LuaBehaviour::Wake();
  BindPurchases();
  for (auto& counter : {goldButton, diamondButton, physicalButton, wawajiBtn})
    ListRows::Name(counter->node, counter->node->name);  // a fixed name, since the amount shown is no price
  Explain(goldiconButton, Texts::kGold, kAboutGold);
  Explain(diamondiconButton, Texts::kDiamonds, kAboutDiamonds);
  Explain(physicaliconButton, "riches_hearts", kAboutHearts);
  Explain(wawajiiconButton, "claw_title", kAboutTokens);
  discountBtn->SetClick(
      [] { Qm::UIManager::OpenWindow("ConstellationTipWindow", {Helper::GetLanguage(kAboutDiscounts)}); });
  Listen(MH_RoleInfo, MA_Refresh, {this, &Riches::Refresh});
  Listen(MH_RoleInfo, MA_GetInfo, {this, &Riches::OnRefreshPhysical});
  Listen(MH_RoleInfo, MA_RichesEffect, {this, &Riches::OnEffect});
  // Remembers which purchase is under way.
  Listen(MH_Shop, MA_Gold, [this](Args) { currentOpType = kBuysGold; });
  Listen(MH_Shop, MA_Red, [this](Args) { currentOpType = kBuysHearts; });
  Listen(MH_Riches, MA_Hide, [this](Args) { ShowCounter(physicalLabel, false); });
  Listen(MH_Reconnect, MA_Refresh, {this, &Riches::Refresh});
  // The next Refresh then takes over the new amounts without a sparkle, as a comparison with those
  // from before the reset would mean nothing.
  Listen(MH_RESET, MA_RESET, [this](Args) { firstignore = true; });
  Listen(MH_ShowDiscountCart, MA_ShowDiscountCart, {this, &Riches::ShowDiscountCards});
}

void Riches::OnEnable() {
  // The hearts come back only if neither the discount cards nor the tokens are being shown in
  // their stead.
  if (!_isShowDicount && !wawajiLab->node->Parent()->Active()) ShowCounter(physicalLabel, true);
  Refresh({});
}

void Riches::Refresh(Args pars) {
  SCRIPTED(Riches, Refresh, pars);
  auto self = RoleManager::Instance().SelfData();
  if (!self) return;
  // exchange stores the new amount and returns the old one for the comparison: from 100 to 150
  // counts as a rise, from 100 to 80 does not.
  const bool diamondsRose = std::exchange(curdiamond, self->Diamond) < self->Diamond;
  const bool goldRose = std::exchange(curgold, self->Gold) < self->Gold;
  goldLabel->SetText(Amounts::Short(curgold));
  diamondLabel->SetText(Amounts::Short(curdiamond));
  UpdateOwnHearts();
  // The values follow the order of the buttons in OnEffect: diamonds, gold, hearts. Hearts never
  // sparkle from here.
  if (!std::exchange(firstignore, false))
    ClientMsgDispatcher::Instance().Dispatch(MH_RoleInfo, MA_RichesEffect, {diamondsRose, goldRose, false});
}

// Adds the hearts regenerated since the last call, also while hidden or paused.
void Riches::UpdateOwnHearts() {
  // Not checked for null here; both callers, Refresh and Update, do so beforehand.
  auto self = RoleManager::Instance().SelfData();
  // The period is at least 1, which rules out a division by zero below.
  const std::int64_t most = Helper::GetGlobalConfig("MAX_HEART"), now = Client::Instance().ServerTime(),
                     period = std::max(Helper::GetGlobalConfig("HEART_GROWUP_SEC"), 1);
  // A TiliNextSec of 0 means that no time is set, so the next heart is due a full period from now.
  std::int64_t next = self->TiliNextSec ? self->TiliNextSec : now + period;
  if (next <= now && self->Tili < most) {
    // The + 1 counts the heart due at next itself. With next 1000, now 1700 and a period of 300,
    // that is 700 / 300 + 1 = 3 hearts and a new next of 1900. The second bound stops the growth
    // at the maximum.
    const std::int64_t grown = std::min((now - next) / period + 1, most - self->Tili);
    self->Tili = ClampToInt(self->Tili + grown);
    next += grown * period;
  }
  self->TiliNextSec = ClampToInt(next);
  OnRefreshPhysical({self->Tili, self->TiliNextSec});
}

void Riches::OnEffect(Args pars) {
  SCRIPTED(Riches, OnEffect, pars);
  const Ref<Button> buttons[] = {diamondButton, goldButton, physicalButton};
  // Expects one flag per button and ignores an event with any other number of them.
  if (pars.size() != std::size(buttons)) return;
  constexpr int kSparkle = 401;
  for (std::size_t i = 0; i < pars.size(); ++i) {
    // Buttons that are hidden at the moment are passed over.
    if (!pars.Get<bool>(i) || !buttons[i]->IsActive()) continue;
    auto* effect = buttons[i]->node->Need<EffectTarget>();
    effect->setEffectId(kSparkle);  // loaded late, since the bar is part of startup
    effect->ShowEffect(1);
  }
}

// Takes the number of hearts and the server time at which the next one is due, either from
// UpdateOwnHearts or from an event.
void Riches::OnRefreshPhysical(Args pars) {
  SCRIPTED(Riches, OnRefreshPhysical, pars);
  if (pars.size() != 2) return;
  physical = pars.Get<int>(0);
  physicalLabel->SetText(std::to_string(physical));
  if (physical >= Helper::GetGlobalConfig("MAX_HEART")) {
    // With full hearts there is nothing to wait for; this value also stops the recalculation in
    // Update.
    remainSec = kNoCountDown;
    return nextTimeLabel->SetText({});
  }
  remainSec = static_cast<float>(pars.Get<std::int64_t>(1) - Client::Instance().ServerTime());
  showTimeLabel(remainSec);
}

void Riches::showTimeLabel(float remainSec) {
  SCRIPTED(Riches, showTimeLabel, remainSec);
  // The parameter hides the member of the same name. A negative rest leaves the last text
  // standing.
  if (remainSec >= 0) nextTimeLabel->SetText(Helper::ConvertNumberToTime(static_cast<int>(remainSec), true));
}

void Riches::Update() {
  const std::uint32_t now = Client::Instance().ServerTime();
  // Server time is in whole seconds, so comparing it with countedAt skips the frames within one
  // second. The first test comes before the exchange, so countedAt stays untouched while no
  // countdown runs.
  if (remainSec != kNoCountDown && std::exchange(countedAt, now) != now && RoleManager::Instance().SelfData())
    UpdateOwnHearts();
}

void Riches::ShowDiscountCards(Args pars) {
  _isShowDicount = pars.Get<bool>(0);
  // Hearts and discount cards share a place, so one is shown exactly when the other is not.
  ShowCounter(physicalLabel, !_isShowDicount);
  ShowCounter(discountLab, _isShowDicount);
  auto& bag = BagDataManager::Instance();
  int cards = 0;
  // Adds up the copies of each kind: two of one card and three of another give 5.
  for (auto& item : bag.GetCutoffItems()) cards += bag.GetItemNum(item->ID);
  discountLab->SetText(std::to_string(cards));
}

void Riches::ShowWaWaIcon(int _token) {
  SCRIPTED(Riches, ShowWaWaIcon, _token);
  wawajiLab->SetText(_token < 0 ? "" : std::to_string(_token));  // empty while the count is unknown
  // Tokens take the room of gold and hearts, while the diamonds are left as they are; HideWaWaIcon
  // brings both back.
  ShowCounter(wawajiLab, true);
  ShowCounter(goldLabel, false);
  ShowCounter(physicalLabel, false);
}

void Riches::HideWaWaIcon() {
  SCRIPTED(Riches, HideWaWaIcon);
  ShowCounter(wawajiLab, false);
  ShowCounter(goldLabel, true);
  ShowCounter(physicalLabel, true);
}

void Riches::SetBuyWaWaCoinCount(int _buyCount) {
  SCRIPTED(Riches, SetBuyWaWaCoinCount, _buyCount);
  BuyWaWaCount = _buyCount;
}

// The hearts are in the corner already and need not move.
void Riches::ShowOnlyPhysicalIcon() {
  SCRIPTED(Riches, ShowOnlyPhysicalIcon);
  ShowCounter(goldLabel, false);
  ShowCounter(diamondLabel, false);
}

// Undoes ShowOnlyPhysicalIcon; neither of the two touches the hearts counter.
void Riches::RevertPhysicalIcon() {
  SCRIPTED(Riches, RevertPhysicalIcon);
  ShowCounter(goldLabel, true);
  ShowCounter(diamondLabel, true);
}
