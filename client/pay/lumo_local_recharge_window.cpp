/*
 * Lists the products of one outside platform as cards and starts the purchase of the tapped one.
 * OnOpen stores the platform number and the recharged flag, then filters the product table and
 * fills the cards. The flag has to be stored first, because filling the cards reads it.
 */
#include "client/config/rows/shops.hpp"
#include "client/pay/recharge_window.hpp"
#include "client/ui/lists/short_list.hpp"

CLASS(LumoLocalRechargeWindow, UIWindow);
FIELDS(LumoLocalRechargeWindow, selectLumoPlatform, isLumoLocalRecharged, rechargeItemList);

void LumoLocalRechargeWindow::OnOpen(Args pars) {
  SCRIPTED(LumoLocalRechargeWindow, OnOpen, pars);
  selectLumoPlatform = pars.Get<int>(0);
  isLumoLocalRecharged = pars.Get<bool>(1);
  OnTap("Mask/Board/ButtonClose", {this, &LumoLocalRechargeWindow::CloseWindow});
  OnTap("Mask/Board/TopLeft/btn_close", {this, &LumoLocalRechargeWindow::CloseWindow});
  GetChild("Mask/Board/Background/Label_hong")->SetActive(!isLumoLocalRecharged);
  ShowLumoRechargeItems(GetPlatformRechargeInfo(selectLumoPlatform));
}

std::vector<RechargeWindowItemInfo::Product> LumoLocalRechargeWindow::GetPlatformRechargeInfo(int plantform) {
  SCRIPTED(LumoLocalRechargeWindow, GetPlatformRechargeInfo, plantform);
  auto products = RechargeWindowItemInfo::Products();
  // Shrinks just the local list, and what remains keeps the display order from Products. For
  // plantform 3, rows with 2, 3, 1, 3 leave the second and the fourth.
  std::erase_if(products, [&](auto& product) { return product->plantform != plantform; });
  return products;
}

void LumoLocalRechargeWindow::ShowLumoRechargeItems(std::vector<RechargeWindowItemInfo::Product> products) {
  SCRIPTED(LumoLocalRechargeWindow, ShowLumoRechargeItems, products);
  FillRows(GetChild("Mask/Board/RechargePanel/Grid/rechargeItem"), rechargeItemList, products,
           [this](RechargeWindowItemInfo& card, auto& product) {
             card.btn->SetClick({this, &LumoLocalRechargeWindow::onRechargeItemClicked});
             // One flag covers the whole platform. The last argument is false, so a recharged
             // month product shows desc2 with the day count instead of going back to desc.
             card.SetData(product, isLumoLocalRecharged, false);
           });
}

void LumoLocalRechargeWindow::onRechargeItemClicked() {
  SCRIPTED(LumoLocalRechargeWindow, onRechargeItemClicked);
  RechargeWindowItemInfo::BuyTappedCard(rechargeItemList);
}

void LumoLocalRechargeWindow::CloseWindow() {
  SCRIPTED(LumoLocalRechargeWindow, CloseWindow);
  Qm::UIManager::CloseWindow(Name());
}
