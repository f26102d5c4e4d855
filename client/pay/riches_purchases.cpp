// Purchases by the currency bar's buttons.
#include "client/config/data_manager.hpp"
#include "client/core/texts.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pay/recharge_window.hpp"
#include "client/pay/riches.hpp"
#include "client/pieces/cost_boxes.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/world/windows/role_dressing_window.hpp"

using namespace Qm;

namespace {

// Gives the shared ending of the gold and heart purchases. A result that fails the check returns
// false before the tip and the report, so a caller with more to do can stop there.
bool ShowPurchaseResult(ret_error_code result, const char* report) {
  constexpr int kBought = 2135;
  if (!Helper::CheckServerErrorCode(result)) return false;
  TopUI::Instance().ShowTip(kBought);
  AliCollection::Instance().Pop(report);
  return true;
}

}  // namespace

// Gold and hearts share the daily info answer, so onDailyInfoRes has a single listener, while each
// kind of purchase has an answer handler of its own.
void Riches::BindPurchases() {
  goldButton->SetClick({this, &Riches::OnGoldClick});
  diamondButton->SetClick({this, &Riches::OnDiamondClick});
  physicalButton->SetClick({this, &Riches::OnPhysicalClick});
  wawajiBtn->SetClick({this, &Riches::OnBuyWaWaIconClick});
  Listen<CS_PacketDailyInfoRes>({this, &Riches::onDailyInfoRes});
  Listen<CS_PacketBuyMoneyRes>({this, &Riches::onBuyMoneyRes});
  Listen<CS_PacketBuyHeartRes>({this, &Riches::onBuyTiliRes});
  Listen<CS_PacketClawToyTokenBuyRes>({this, &Riches::onBuyTokenRes});
}

void Riches::OnGoldClick() {
  SCRIPTED(Riches, OnGoldClick);
  // The gold and heart buttons send the same request, so the reason is stored before sending for
  // the answer's handler to tell them apart.
  currentOpType = kBuysGold;
  // Drops a callback left by an earlier OfferGold whose purchase never went through; otherwise it
  // would run after this unrelated one.
  whenExchanged = nullptr;
  Client::Send<CS_PacketDailyInfoReq>();
}

void Riches::OnPhysicalClick() {
  SCRIPTED(Riches, OnPhysicalClick);
  currentOpType = kBuysHearts;
  Client::Send<CS_PacketDailyInfoReq>();
}

void Riches::onDailyInfoRes(const Bytes& ms) { SCRIPTED(Riches, onDailyInfoRes, ms); }

void Riches::sendBuyMoneyReq() {
  SCRIPTED(Riches, sendBuyMoneyReq);
  // The exchange puts -1 back as the price is copied into the request, so one offer's price cannot
  // be sent again with a later request.
  AskedOnce::Ask<CS_PacketBuyMoneyReq>(
      [this](auto& request) { request.price = std::exchange(offeredPrice, -1); });
}

void Riches::sendBuyTiliReq() {
  SCRIPTED(Riches, sendBuyTiliReq);
  AskedOnce::Ask<CS_PacketBuyHeartReq>(
      [this](auto& request) { request.price = std::exchange(offeredPrice, -1); });
}

void Riches::onBuyMoneyRes(const Bytes& ms) {
  SCRIPTED(Riches, onBuyMoneyRes, ms);
  if (!ShowPurchaseResult(Message::Read<CS_PacketBuyMoneyRes>(ms)->res, "buycoin")) return;
  ClientMsgDispatcher::Instance().Dispatch(MH_PinTu, MA_PinTu);
  // The field is emptied before the call, so the callback runs once, and a new one that it sets
  // through OfferGold is not wiped afterwards.
  if (const auto changed = std::exchange(whenExchanged, nullptr)) changed();
}

void Riches::onBuyTiliRes(const Bytes& ms) {
  SCRIPTED(Riches, onBuyTiliRes, ms);
  ShowPurchaseResult(Message::Read<CS_PacketBuyHeartRes>(ms)->res, "buyred");
}

void Riches::OnDiamondClick() {
  SCRIPTED(Riches, OnDiamondClick);
  TopUp();
}

void Riches::TopUp() {
  SCRIPTED_STATIC(Riches, TopUp);
  if (const auto tryOn = UIManager::GetWindow<RoleDressingWindow>(); tryOn && tryOn->IsOpen())
    tryOn->onBtnBackClicked();  // else it would cover the new window
  // An open recharge window is just switched to its products. Otherwise HasFirstPay decides which
  // window opens, and missing player data counts as no first payment.
  auto self = RoleManager::Instance().SelfData();
  if (const auto window = UIManager::GetWindow<RechargeWindow>(); window && window->IsOpen())
    window->setPanel(RechargeWindow::kProducts);
  else if (self && self->HasFirstPay)
    UIManager::OpenWindow("RechargeWindow", {RechargeWindow::kProducts});
  else
    UIManager::OpenWindow("FirstPaySurprise");
}

void Riches::OfferTopUp() {
  SCRIPTED_STATIC(Riches, OfferTopUp);
  Box::Ask("menu_top_up", "riches_top_up", [] { TopUp(); });
}

void Riches::OfferGold(MethodCallback1 changed) {
  SCRIPTED_STATIC(Riches, OfferGold, changed);
  const auto bar = Instance();
  bar->OnGoldClick();
  // Must follow OnGoldClick, which clears whenExchanged; set earlier, the callback would be lost.
  bar->whenExchanged = std::move(changed);
}

void Riches::OnBuyWaWaIconClick() {
  SCRIPTED(Riches, OnBuyWaWaIconClick);
  constexpr int kOffer = 9351, kTooLittleGold = 2397;
  // Picks the row by the number of purchases made and stays on the last row after that: with 3
  // rows, counts 0, 1 and 2 give rows 0, 1 and 2, and a count of 3 is written back as 2.
  const auto nextOffer = [this] {
    const auto offers = DataManager::Instance()._clawBuyCoinDatas->GetUnits();
    BuyWaWaCount = std::min(BuyWaWaCount, static_cast<int>(offers.size()) - 1);
    return offers[BuyWaWaCount];
  };
  const auto offer = nextOffer();
  const auto money = offer->moneytype == MONEYTYPE::MCASH ? CostType::Diamond : CostType::Gold;
  const auto question =
      Format(Helper::GetLanguage(kOffer), offer->coin, Prices::PriceText(money, offer->price));
  // The answer comes later, when the bar may be gone. The Ref detects that, and it has to be
  // tested before nextOffer is called, because nextOffer holds a bare `this`.
  Box::Ask("claw_title", question, [bar = Ref(this), nextOffer, offer](bool yes) {
    auto self = RoleManager::Instance().SelfData();
    if (!yes || !self || !bar) return;
    if (nextOffer() != offer) return bar->OnBuyWaWaIconClick();  // a late answer has changed the price
    if (offer->moneytype == MONEYTYPE::MCASH && self->Diamond < offer->price)
      return TopUI::Instance().ShowTip(Texts::kTooFewDiamonds);
    // Too little gold leads to an offer to exchange for more, whereas too few diamonds end in a
    // tip. Both checks come before the request, so neither case reaches the server.
    if (offer->moneytype == MONEYTYPE::GCASH && self->Gold < offer->price)
      return MoneyExchangeWindow::Offer(kTooLittleGold, nullptr);
    AskedOnce::Ask<CS_PacketClawToyTokenBuyReq>([&](auto& request) { request.price = offer->price; });
  });
}

void Riches::onBuyTokenRes(const Bytes& ms) {
  SCRIPTED(Riches, onBuyTokenRes, ms);
  // Counts successful purchases alone, which moves the next offer one row on. The upper limit is
  // applied in nextOffer, not here.
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketClawToyTokenBuyRes>(ms)->res)) ++BuyWaWaCount;
}
