#include "client/config/rows/shops.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/pay/recharge_window.hpp"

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
  std::erase_if(products, [&](auto& product) { return product->plantform != plantform; });
  return products;
}

void LumoLocalRechargeWindow::ShowLumoRechargeItems(std::vector<RechargeWindowItemInfo::Product> products) {
  SCRIPTED(LumoLocalRechargeWindow, ShowLumoRechargeItems, products);
  for (auto& card : std::exchange(rechargeItemList, {})) DestroyNow(card->m_Root.get());
  for (auto& product : products) {
    Node* copy = PrefabManager::Instantiate(GetChild("Mask/Board/RechargePanel/Grid/rechargeItem"));
    auto& card = rechargeItemList.emplace_back(std::make_shared<RechargeWindowItemInfo>(copy));
    card->btn->SetClick({this, &LumoLocalRechargeWindow::onRechargeItemClicked});
    card->SetData(product, isLumoLocalRecharged, false);
  }
  GetChildComponent<Grid>("Mask/Board/RechargePanel/Grid")->Reposition();
}

void LumoLocalRechargeWindow::onRechargeItemClicked() {
  SCRIPTED(LumoLocalRechargeWindow, onRechargeItemClicked);
  RechargeWindowItemInfo::BuyTapped(rechargeItemList);
}

void LumoLocalRechargeWindow::CloseWindow() {
  SCRIPTED(LumoLocalRechargeWindow, CloseWindow);
  Qm::UIManager::CloseWindow(Name());
}
