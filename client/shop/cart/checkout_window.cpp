/*
 * Turns the cart's items into lines, keeps the chosen offers and their prices up to date, and
 * sends the purchase. AddLines() fills the selection maps; the handlers for a new offer, a new
 * count or a removed line change them and end in UpdateTotals(). SendPurchase() builds its batch
 * from _AskSelectItems, and HandlePurchaseAnswer() or HandlePurchaseResult() ends the wait. The
 * price totals live in ShopDataManager, where the gift windows read them too, so they are reset
 * before lines are added and on return.
 */
#include "client/core/prefab_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/shop/cart/cart_windows.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(CheckoutWindow, UIWindow);
FIELDS(CheckoutWindow, returnBtn, pay, paymentDiamondPrice, goldPrice, cutoffCard, totalCutOffCard,
       cutOffGradeLab, grid, cartItemPfb, DoubleCost, OneCost, popUpList);
// Two kinds of keys are in use: _ShopList and buyItems go by item id, while _SelectItems and
// _AskSelectItems go by shop id, which can change when another offer of an item is chosen.
FIELDS(CheckoutWindow, _ShopList, _SelectItems, buyItems, _AskSelectItems, _CostGold, _CostDiamond,
       cutOffGrade, sendNeedLevel, shoptype, waiteMsg);
FIELDS(CheckoutWindow, _CutoffItems, _CanUseCutoff, _CutOfItem, _SelectCutoffIndex, _CutOffCardId,
       CutoffCardValue);

namespace {

constexpr int kFunctionItem = 1, kCoupon = 304;

// Moves a quantity along with its line, so that the reopened cart shows it again.
void MoveCartQuantity(int from, int to, unsigned count) {
  auto& quantities = ShopDataManager::Instance().SelectShopItemNums;
  // A quantity is moved only if one was recorded under `from`. Erasing first also covers equal
  // ids: {10: 3} with from = to = 10 and count 5 becomes {10: 5}.
  if (quantities.erase(from)) quantities[to] = count;
}

}  // namespace

void CheckoutWindow::UpdateCart(bool repos) { SCRIPTED(CheckoutWindow, UpdateCart, repos); }
void CheckoutWindow::OnSelectCutoffCart() { SCRIPTED(CheckoutWindow, OnSelectCutoffCart); }
void CheckoutWindow::OnPay() { SCRIPTED(CheckoutWindow, OnPay); }
void CheckoutWindow::Wear(std::vector<int> itemIds) { SCRIPTED(CheckoutWindow, Wear, itemIds); }

// Lines of the cart

std::vector<Ref<CartItem>> CheckoutWindow::AddLines(std::vector<int> itemIds) {
  SCRIPTED(CheckoutWindow, AddLines, itemIds);
  ShopDataManager::Instance().ResetDiscountTotals();
  std::vector<Ref<CartItem>> lines;
  for (int id : itemIds) {
    auto entries = ShopDataManager::Instance().GetItemShops(id);
    if (entries.empty()) continue;
    Node* row = PrefabManager::Instantiate(cartItemPfb.get(), grid->node);
    row->name = std::to_string(id);
    row->SetActive(true);
    auto& line = *lines.emplace_back(row->Get<CartItem>());
    line.cutOffGrade = cutOffGrade;
    line.SetData(id, entries, {this, &CheckoutWindow::OnCartItemButton},
                 {this, &CheckoutWindow::OnCartItemNumChange}, {this, &CheckoutWindow::OnCartItemDelete});
    line.AddToTotals(1);
    _ShopList[id] = entries;
    Choose(*line._CurData, static_cast<int>(line._Num), line.GetShowText(line._CurData));
  }
  return lines;
}

void CheckoutWindow::Choose(const ShopItem& entry, int count, const std::string& words) {
  _SelectItems[entry.ShopID] = buyItems[entry.ID] = count;
  // The inner map is replaced, not added to, because ToShopBatch() reads just its first key: with
  // counts 5 and then 8 both kept, it would still send 5.
  _AskSelectItems[entry.ShopID] = {{count, words}};
}

void CheckoutWindow::OnCartItemButton(Args pars) {
  SCRIPTED(CheckoutWindow, OnCartItemButton, pars);
  const auto before = pars.Get<ShopDataManager::Entry>(0);
  const auto chosen = _ShopList.at(before->ID).at(pars.Get<std::size_t>(1));
  // The chosen offer may have another shop id. Without these two erasures the old offer would stay
  // selected and be bought as well.
  _SelectItems.erase(before->ShopID);
  _AskSelectItems.erase(before->ShopID);
  Choose(*chosen, 1, pars.Get<std::string>(2));
  MoveCartQuantity(before->ShopID, chosen->ShopID, 1);
  UpdateTotals();
}

void CheckoutWindow::OnCartItemNumChange(Args pars) {
  SCRIPTED(CheckoutWindow, OnCartItemNumChange, pars);
  const auto entry = pars.Get<ShopDataManager::Entry>(0);
  Choose(*entry, pars.Get<int>(1), "");
  MoveCartQuantity(entry->ShopID, entry->ShopID, pars.Get<unsigned>(1));
  UpdateTotals();
}

void CheckoutWindow::OnCartItemDelete(Value obj) {
  SCRIPTED(CheckoutWindow, OnCartItemDelete, obj);
  const ShopDataManager::Entry entry = Args{obj}.Get<ShopDataManager::Entry>(0);
  _SelectItems.erase(entry->ShopID);
  _AskSelectItems.erase(entry->ShopID);
  buyItems.erase(entry->ID);
  _ShopList.erase(entry->ID);
  RemoveItem(entry->ID);
  ClientMsgDispatcher::Instance().Dispatch(MH_Shop, MA_Shop, {});
  UpdateTotals();
}

// Paying

bool CheckoutWindow::IsCouponApplied() {
  SCRIPTED(CheckoutWindow, IsCouponApplied);
  // The diamond price must reach Value2, and at least 1 even when Value2 is 0, so a cart without a
  // diamond price gets no coupon. With Value2 = 100, a price of 99 is too low and 100 is enough.
  return _CutOfItem && ShopDataManager::Instance().GermCutoffCost >= std::max(_CutOfItem->Value2, 1);
}

void CheckoutWindow::UpdateTotals() {
  SCRIPTED(CheckoutWindow, UpdateTotals);
  auto& shop = ShopDataManager::Instance();
  // A coupon worth more than the price brings it to 0, not below: 120 diamonds with a coupon of
  // 150 cost 0.
  _CostDiamond = std::max(0, shop.GermCutoffCost - (IsCouponApplied() ? CutoffCardValue : 0));
  _CostGold = shop.GoldCutoffCost;
  UpdateCart(false);
}

void CheckoutWindow::SendPurchase() {
  SCRIPTED(CheckoutWindow, SendPurchase);
  // The flag stays set until HandlePurchaseResult() clears it, so a second tap meanwhile sends
  // nothing.
  if (std::exchange(waiteMsg, true)) return;
  const auto batch = ToShopBatch(_AskSelectItems);
  const int card = IsCouponApplied() ? _CutOffCardId : 0;
  if (shoptype == kOfABaby) {
    payment.Ask<Qm::CS_PacketBabyAvatarBuyReq>([&](auto& request) {
      request.pid = batch->shopid;
      request.itemcode = card;
    });
    return;
  }
  const bool isAsked = payment.Ask<Qm::CS_PacketItemShopBuyReq>([&](auto& request) {
    basket = batch->shopid;
    request.shopbatch = batch;
    request.itemcode = card;
  });
  if (!isAsked) return;
  AliCollection::Instance().Push(
      "shop", [batch] { AliCollection::consumeCoins(Helper::GetLanguage("menu_shop"), batch); });
}

bool CheckoutWindow::HandlePurchaseResult(Qm::ret_error_code result) {
  // End() needs a line of its own: inside the condition below, a set waiteMsg would skip it and
  // the payment would stay open.
  const bool isAwaited = payment.End();
  return (std::exchange(waiteMsg, false) || isAwaited) && Helper::CheckServerErrorCode(result);
}

bool CheckoutWindow::HandlePurchaseAnswer(const Bytes& answer) {
  const auto purchase = Message::Read<Qm::CS_PacketItemShopBuyRes>(answer);
  // HandlePurchaseResult() must be the last operand, because it ends the wait, and an answer about
  // other goods must not do that. An answer without a batch can't be compared, so it is accepted.
  return shoptype != kOfABaby && (!purchase->shopbatch || purchase->shopbatch->shopid == basket) &&
         HandlePurchaseResult(purchase->res);
}

void CheckoutWindow::Leave(const std::string& tip, MsgAction news) {
  TopUI::Instance().ShowTip(tip);
  _CutoffItems = ItemDataManager::Instance().GetItems(kFunctionItem, kCoupon);
  OnReturn();
  ClientMsgDispatcher::Instance().Dispatch(MH_Shop, news, {});
}

void CheckoutWindow::OnReturn() {
  SCRIPTED(CheckoutWindow, OnReturn);
  ShopDataManager::Instance().ResetDiscountTotals();
  _AskSelectItems.clear();
  Qm::UIManager::CloseWindow(Name(), true);
}
