/*
 * Carries a purchase from the tap to the server's answer for three windows. A tap reaches
 * `purchase.Ask`, and the answer comes to the handler that OnInit gave to `purchase.Watch`, where
 * `IsGranted` decides whether anything follows. ItemBuyWindow and BuyPropWindow close on a granted
 * answer, while ItemTip2 then asks for the player's own data and closes when that arrives.
 */
#include "client/items/buy_windows.hpp"

#include "client/model/items/item_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

CLASS(ItemBuyWindow, ItemBox);
CLASS(ItemTip2, ItemBox);
FIELDS(ItemTip2, _callback);
CLASS(BuyPropWindow, UIWindow);
FIELDS(BuyPropWindow, itemCode, currentIndex, globalCfgs, shopItem, item);

void ItemBuyWindow::OnInit() {
  SCRIPTED(ItemBuyWindow, OnInit);
  ItemBox::OnInit();
  OnTap(Info("btn_buy"), {this, &ItemBuyWindow::onBtnBuyClicked});
  Listen<CS_PacketItemSendPresentRes>({this, &ItemBuyWindow::onItemSendRes});
  purchase.Watch<CS_PacketItemShopBuyRes>(*this, [this](const Bytes& answer) {
    if (purchase.IsGranted(answer)) onBtnCloseClicked();
  });
}

void ItemBuyWindow::OnOpen(Args pars) {
  SCRIPTED(ItemBuyWindow, OnOpen, pars);
  shopItem = pars.Get<std::shared_ptr<ShopItem>>(0);
  item = ItemDataManager::Instance().GetItem(shopItem->ID);
  // Set before ShowItem, which prints the count and the price worked out from it.
  currentNum = 1;
  ShowItem("Des");
}

void ItemBuyWindow::onBtnBuyClicked() {
  SCRIPTED(ItemBuyWindow, onBtnBuyClicked);
  if (Prices::CanPay(shopItem->CostType, Price(), Prices::kInBoxes)) purchase.Ask(*shopItem, currentNum);
}

void ItemBuyWindow::onItemSendRes(const Bytes& ms) {
  SCRIPTED(ItemBuyWindow, onItemSendRes, ms);
  const auto result = Message::Read<CS_PacketItemSendPresentRes>(ms)->res;
  if (result != ret_error_code::ERROR_NONE) return LogInfo(NameOf(result));
  TopUI::Instance().ShowTip(Texts::kPresentIsOnItsWay);
  onBtnCloseClicked();
}

void ItemTip2::OnInit() {
  SCRIPTED(ItemTip2, OnInit);
  ItemBox::OnInit();
  OnTap(Info("btn_ok"), {this, &ItemTip2::OnClickOk});
  purchase.Watch<CS_PacketItemShopBuyRes>(*this, {this, &ItemTip2::onShopBuyRes});
  Listen<CS_PacketUserinfoSelfRes>({this, &ItemTip2::onSelfInfoRes});
}

void ItemTip2::OnOpen(Args pars) {
  SCRIPTED(ItemTip2, OnOpen, pars);
  item = pars.Get<std::shared_ptr<Item>>(0);
  _callback = pars.Get<MethodCallback1>(1, nullptr);
  auto board = GetChild("Mask/Board");
  Vector3 place = board->LocalPosition();
  // Without a third argument the board keeps its present x; y and z stay as they are either way.
  place.x = pars.Get<float>(2, place.x);
  board->SetLocalPosition(place);
  auto list = ShopDataManager::Instance().GetItemShops(item->ID);
  if (list.empty()) LogError("list is 0");
  // With no shop entry the box still opens, but ShowItem hides the price and OnClickOk does
  // nothing.
  shopItem = list.empty() ? nullptr : list.front();
  currentNum = 1;
  isBought = false;
  ShowItem("lab_tips");
}

void ItemTip2::OnClickOk() {
  SCRIPTED(ItemTip2, OnClickOk);
  // `isBought` blocks another purchase between the granted answer and the arrival of the player's
  // data.
  if (shopItem && !isBought) purchase.Ask(*shopItem, currentNum);
}

void ItemTip2::onShopBuyRes(const Bytes& ms) {
  SCRIPTED(ItemTip2, onShopBuyRes, ms);
  if (!purchase.IsGranted(ms)) return;
  isBought = true;
  AskWhileOpen::Once(Root, [] { GameNetHandler::Instance().GetSelfUserInfoReq(); });
}

void ItemTip2::onSelfInfoRes(const Bytes& ms) {
  SCRIPTED(ItemTip2, onSelfInfoRes, ms);
  // Player data that arrives with no purchase pending is ignored. The exchange clears the flag, so
  // a second arrival can't call back again.
  if (!std::exchange(isBought, false)) return;
  // Copied before the callback, which may itself change windows; nothing after that call reads a
  // member.
  const std::string name = Name();
  if (auto done = std::exchange(_callback, nullptr)) done();
  TopUI::Instance().ShowTip(Texts::kInYourBag);
  UIManager::CloseWindow(name, true);
}

void BuyPropWindow::OnInit() {
  SCRIPTED(BuyPropWindow, OnInit);
  purchase.Watch<CS_PacketItemShopBuyRes>(*this, {this, &BuyPropWindow::onShopBuyRes});
}

void BuyPropWindow::OnOpen(Args pars) { SCRIPTED(BuyPropWindow, OnOpen, pars); }

void BuyPropWindow::onTogChanged() {
  SCRIPTED(BuyPropWindow, onTogChanged);
  constexpr std::string_view kPrefix = "PropTog_";
  // The toggle's name carries the index: "PropTog_2" gives 2. A toggle being switched off, or a
  // name without a number after the prefix, leaves the index as it was.
  if (Toggle* pack = Toggle::Current(); pack && pack->Value())
    currentIndex = ToNumber<int>(pack->node->name.substr(kPrefix.size())).value_or(currentIndex);
}

void BuyPropWindow::onBtnOkClicked() {
  SCRIPTED(BuyPropWindow, onBtnOkClicked);
  // Needs `shopItem` and `globalCfgs` filled before the tap; `at` throws for an index outside the
  // list.
  purchase.Ask(*shopItem, globalCfgs.at(currentIndex));
}

void BuyPropWindow::onBtnCloseClicked() {
  SCRIPTED(BuyPropWindow, onBtnCloseClicked);
  UIManager::CloseWindow(Name(), true);
}

void BuyPropWindow::onShopBuyRes(const Bytes& ms) {
  SCRIPTED(BuyPropWindow, onShopBuyRes, ms);
  if (!purchase.IsGranted(ms)) return;
  TopUI::Instance().ShowTip(Texts::kItIsYours);
  onBtnCloseClicked();
}
