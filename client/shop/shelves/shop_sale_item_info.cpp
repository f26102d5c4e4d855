/*
 * Shows one sale offer in a cell and starts its purchase or its giving as a present. SetData fills
 * in what stays fixed for an offer and ends in OnRefresh, which shows the stock and forces Update
 * to redraw the countdown and the buttons. From then on Update follows the server clock. A
 * purchase passes through a question box and is sent by ShopWindow, and the next list of offers
 * brings the new stock back into the cell.
 */
#include "client/shop/shelves/shop_sale_item_info.hpp"

#include "client/core/spans.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/shop/shelves/shop_window.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;
using enum ZHEKOU_SHOPTYPE;

CLASS(ShopSaleItemInfo, ShelfCell);
FIELDS(ShopSaleItemInfo, oldCostLabel, realCostLabel, hotNewLab, CountDownLabel, LeftText, LeftLabel,
       qianggouLeftLab, LabelBtnBuy, Limit, DiscountLabel, hotNewSpr, BtnBuy, BtnGift, _ShopData, _OnSelect);
FIELDS(ShopSaleItemInfo, goldIcon1, goldIcon2, diamondIcon1, diamondIcon2, panelOpen, NotOpen, AlreadyBuy,
       SoldOut, qianggouLeft, OldCost, RealCost, LeftCount, Discount);

namespace {

constexpr int kBuy = 3, kWouldNotFit = 177, kSteal = 4318, kStartsIn = 8072, kLeft = 8073, kEndsIn = 8075,
              kFull = 8084, kPieces = 8221, kGroup = 8224, kWithdrawn = 8227, kJoin = 8228;
constexpr int kRide = 911, kGiftOfAnOffer = 1;

// Each kind counts differently: the first compares nowcnt with the limit, the second compares
// mycnt with it, and a group offer needs mycnt to be 0, whatever the limit. Other kinds are
// unavailable, which keeps their buttons disabled.
bool IsAvailable(const ZhekouShopItem& offer) {
  switch (offer.type) {
    case ZHEKOU_QIANGGOU:
      return offer.nowcnt < offer.limitcnt;
    case ZHEKOU_XIANGOU:
      return offer.mycnt < offer.limitcnt;
    case ZHEKOU_TUANGOU:
      return offer.mycnt < 1;
    default:
      return false;
  }
}

}  // namespace

void ShopSaleItemInfo::Wake() {
  ShelfCell::Wake();
  BtnBuy->onClick.Set({this, &ShopSaleItemInfo::onBuyClicked});
  BtnGift->onClick.Set({this, &ShopSaleItemInfo::onGiftClicked});
  Listen<CS_PacketShopZhekouInfoRes>({this, &ShopSaleItemInfo::OnZhekouItemsRes});
}

void ShopSaleItemInfo::OnZhekouItemsRes(const Bytes& ms) {
  SCRIPTED(ShopSaleItemInfo, OnZhekouItemsRes, ms);
  // The offer is read from ShopDataManager and not from the message, so the manager must have
  // taken the message in first. If the id is no longer listed, the cell keeps its old record.
  if (auto offer = _ShopData ? ShopDataManager::Instance().GetZhekouItem(_ShopData->id) : nullptr)
    SetData(offer, _OnSelect);
}

// Showing an offer

void ShopSaleItemInfo::SetData(std::shared_ptr<ZhekouShopItem> data, MethodCallback2 selectItem) {
  SCRIPTED(ShopSaleItemInfo, SetData, data, selectItem);
  _ShopData = data;
  _OnSelect = selectItem;
  // Comes before the lines that read _ItemData and before the withdrawn mark, which is appended to
  // the name it shows.
  ShowItem(data->itemcode, data->itemcnt);
  if (data->xiajia) itemName->SetText(_ItemData->Name + Helper::GetLanguage(kWithdrawn));
  Limit->SetText(ItemCell::Has(data->itemcode) ? Helper::GetLanguage("shop_owned")
                                               : AmountText(*_ItemData, data->itemcnt, kPieces));
  const bool isGroup = data->type == ZHEKOU_TUANGOU;
  LeftText->SetText(isGroup ? Helper::GetLanguage(kGroup) : Helper::GetLanguage(kLeft));
  LabelBtnBuy->SetText(isGroup ? Helper::GetLanguage(kJoin) : Helper::GetLanguage(kBuy));
  ShowSeats();
  ShowPrices();
  OnRefresh();
}

void ShopSaleItemInfo::ShowSeats() {
  // For a ride, Value holds the number of seats. With 2 the badge uses the text for two, with 4
  // the number is formatted in, and with 1 or another kind of item the badge is hidden.
  const int seats = _ItemData->SubType == kRide ? _ItemData->Value : 0;
  hotNewSpr->node->SetActive(seats > 1);
  if (seats <= 1) return;
  hotNewSpr->SetSprite("pic_biaoqian_texiao");
  hotNewLab->SetText(seats == 2 ? Helper::GetLanguage(Texts::kForTwo)
                                : Format(Helper::GetLanguage(Texts::kForSeveral), seats));
}

void ShopSaleItemInfo::ShowPrices() {
  constexpr int kFullPrice = 10;  // tenths
  auto& offer = *_ShopData;
  const bool isFlash = offer.type == ZHEKOU_QIANGGOU;
  qianggouLeft->SetActive(isFlash);
  BtnGift->node->SetActive(isFlash);
  LeftCount->SetActive(!isFlash);
  OldCost->SetActive(!isFlash);
  // Flash offers hide the old price and the stock line, so the real price moves up.
  RealCost->SetLocalPosition({0, isFlash ? 40 : 10, 0});
  // The price in tenths of the original, rounded to the nearest. 70 of 200 gives 3.5, rounded to
  // 4, and the badge says 6 off; 3 of 100 gives 0 and takes the special text; 97 of 100 gives 10
  // and shows no badge. An original price of 0 counts as full price, which avoids the division.
  const double tenths =
      offer.orgcost > 0 ? std::floor(10.0 * offer.moneycost / offer.orgcost + 0.5) : kFullPrice;
  Discount->SetActive(isFlash && tenths < kFullPrice);
  DiscountLabel->SetText(tenths < 1 ? Helper::GetLanguage(kSteal)
                                    : Format(Helper::GetLanguage("shop_off"), kFullPrice - tenths));
  for (auto& icon : {goldIcon1, goldIcon2}) icon->SetActive(offer.moneytype == MONEYTYPE::GCASH);
  for (auto& icon : {diamondIcon1, diamondIcon2}) icon->SetActive(offer.moneytype == MONEYTYPE::MCASH);
  oldCostLabel->SetText(std::to_string(offer.orgcost));
  realCostLabel->SetText(std::to_string(offer.moneycost));
}

// Needs _ShopData. Shows the stock without touching names or prices.
void ShopSaleItemInfo::OnRefresh() {
  SCRIPTED(ShopSaleItemInfo, OnRefresh);
  auto& offer = *_ShopData;
  const bool isGroup = offer.type == ZHEKOU_TUANGOU, isFull = isGroup && offer.nowcnt >= offer.limitcnt;
  const bool hasStock = offer.type == ZHEKOU_QIANGGOU || offer.type == ZHEKOU_XIANGOU;
  // Subtracted in 64 bits, so a count above the limit gives a small negative number instead of
  // wrapping round.
  qianggouLeftLab->SetText(std::to_string(std::int64_t{offer.limitcnt} - offer.nowcnt));
  // A group shows its progress, such as 3/10, and at 10 of 10 the text for a full group, in green.
  LeftLabel->SetText(isFull     ? Helper::GetLanguage(kFull)
                     : isGroup  ? Format("{0}/{1}", offer.nowcnt, offer.limitcnt)
                     : hasStock ? std::to_string(std::int64_t{offer.limitcnt} - offer.mycnt)
                                : std::string());
  LeftLabel->SetColor(isFull ? Color{0.2f, 1, 0, 1} : Color{1, 1, 1, 1});
  SoldOut->SetActive(hasStock && !IsAvailable(offer));
  AlreadyBuy->SetActive(isGroup && !IsAvailable(offer));
  // Without this, Update would return early if the same second had already been drawn, and the
  // buttons would keep the state of the previous offer or stock.
  shownSecond.reset();
  Update();
}

void ShopSaleItemInfo::Update() {
  const std::uint32_t second = Client::Instance().ServerTime();
  // Does the work once per server second, however often it is called. An empty shownSecond equals
  // no second, so the first call after a reset goes through.
  if (!_ShopData || std::exchange(shownSecond, second) == second) return;
  // Signed 64-bit differences let a past moment come out negative. With a start at 100 and an end
  // at 200, second 97 counts down 3 to the start, 100 opens the offer, and 200 disables the
  // buttons with the clock at 0.
  const std::int64_t toStart = std::int64_t{_ShopData->startsec} - second,
                     toEnd = std::int64_t{_ShopData->endsec} - second;
  panelOpen->SetActive(toStart <= 0);
  NotOpen->SetActive(toStart > 0);
  CountDownLabel->SetText(
      toStart > 0 ? Spans::FormatClock(Helper::GetLanguage(kStartsIn), toStart)
                  : Spans::FormatClock(Helper::GetLanguage(kEndsIn), std::max<std::int64_t>(toEnd, 0)));
  EnableButtons(toStart <= 0 && toEnd > 0 && IsAvailable(*_ShopData));
}

void ShopSaleItemInfo::EnableButtons(bool on) {
  for (auto& button : {BtnBuy, BtnGift})
    if (button->IsEnabled() != on) button->SetIsEnabled(on);
}

// Taps

void ShopSaleItemInfo::OnClick() { Choose(_OnSelect); }

void ShopSaleItemInfo::onBuyClicked() {
  SCRIPTED(ShopSaleItemInfo, onBuyClicked);
  // The button's state stands for both the time window and the stock, as last worked out by
  // Update.
  if (!BtnBuy->IsEnabled()) return;
  const Gender suits = ItemDataManager::CheckGender(_ItemData->ID);
  // Items for one gender are refused before the question is asked, so the player isn't asked to
  // confirm something unwearable.
  if (suits != Gender::Both && suits != RoleManager::Instance().SelfData()->Gender)
    return TopUI::Instance().ShowTip(kWouldNotFit);
  if (TellIfOwnedForGood(*_ItemData)) return;
  askedAbout = _ShopData->id;
  const auto money = _ShopData->moneytype == MONEYTYPE::MCASH ? CostType::Diamond : CostType::Gold;
  Box::Ask("shop_sale",
           Format(Helper::GetLanguage("shop_buy_offer"), _ItemData->Name,
                  Prices::PriceText(money, _ShopData->moneycost)),
           {this, &ShopSaleItemInfo::OnConfirmed});
}

void ShopSaleItemInfo::OnConfirmed(bool yes) {
  // The offer is looked up again by the remembered id, because it may have sold out or vanished
  // while the box was open. A refusal, or an id that is no longer listed, sends nothing.
  auto offer = yes ? ShopDataManager::Instance().GetZhekouItem(askedAbout) : nullptr;
  // The 0 means no receiver, which ShopWindow takes as buying for oneself.
  if (offer && (offer->type == ZHEKOU_TUANGOU || IsAvailable(*offer))) SendZhekouBuyReq(offer->id, 0);
}

void ShopSaleItemInfo::SendZhekouBuyReq(int id, int usersn) {
  SCRIPTED(ShopSaleItemInfo, SendZhekouBuyReq, id, usersn);
  UIManager::GetWindow<ShopWindow>()->BuyOffer(id, usersn);
}

void ShopSaleItemInfo::onGiftClicked() {
  SCRIPTED(ShopSaleItemInfo, onGiftClicked);
  if (BtnGift->IsEnabled()) UIManager::OpenWindow("GiftGiving", {kGiftOfAnOffer, _ShopData->id});
}

void ShopSaleItemInfo::TweenFinish() {
  SCRIPTED(ShopSaleItemInfo, TweenFinish);
  // ShopWindow listens for this action and handles it as a change of the cart.
  ClientMsgDispatcher::Instance().Dispatch(MH_Shop, MA_Shop, {});
}
