/*
 * Turns rows of the recharge table into cards and sends the tapped card's product to the platform
 * SDK. Products supplies the sorted rows, SetData writes one of them onto a card and keeps it in
 * Data, and BuyTappedCard later buys that stored row. The regional edition differs in currency, in
 * one displayed amount and in how a used bonus is recognised.
 */
#include "client/pay/recharge_items.hpp"

#include "client/config/data_manager.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/pay/recharge_window.hpp"
#include "client/pieces/picture.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(RechargeWindowItemInfo, ChildWindow);
CONSTRUCTOR(RechargeWindowItemInfo, Node*);
FIELDS(RechargeWindowItemInfo, Data, btn, RechargeHis);

namespace {

// The server's price; in the regional edition, outside platforms show another currency.
std::string PriceOf(const Qm::RechargeInfo& product, bool isRegional) {
  constexpr int kCurrency = 7015;
  const bool isOutside = isRegional && product.plantform >= RechargeWindow::kFirstOutside;
  return std::to_string(product.rmb) + (isOutside ? "THB" : Helper::GetLanguage(kCurrency));
}

// Before a purchase the text is desc, afterwards desc2. A month product has desc2 filled with
// monthCardDay while it runs, and returns to desc once its time is over, since it can then be
// bought anew.
std::string DescriptionOf(const Qm::RechargeInfo& product, bool isRecharged, bool monthCardOverTime) {
  if (!isRecharged) return product.desc;
  if (!product.pid.starts_with("month")) return product.desc2;
  return monthCardOverTime ? product.desc : Format(product.desc2, RechargeWindow::monthCardDay);
}

}  // namespace

std::vector<RechargeWindowItemInfo::Product> RechargeWindowItemInfo::Products() {
  std::vector<Product> products;
  for (auto [pid, row] : DataManager::Instance()._rechargeDatas->GetUnits()) products.push_back(row);
  // The sort is stable, so rows with equal order values stay in the sequence in which the table
  // delivered them.
  std::ranges::stable_sort(products, {}, [](auto& row) { return row->order; });
  return products;
}

void RechargeWindowItemInfo::BuyTappedCard(const List& cards) {
  SecondTaps::Ignore();  // a second tap would buy again
  for (auto& card : cards)
    if (card->btn.get() == Button::Current()) return sdkhelper::Instance().Recharge(card->Data);
}

RechargeWindowItemInfo::RechargeWindowItemInfo(Node* root) : ChildWindow(root), btn(root->Get<Button>()) {
  // Switches the node on here, so code that clones a template for a card need not do it.
  root->SetActive(true);
}

void RechargeWindowItemInfo::SetData(Product data, bool isRecharged, bool monthCardOverTime) {
  SCRIPTED(RechargeWindowItemInfo, SetData, data, isRecharged, monthCardOverTime);
  constexpr int kIconSize = 96;
  Data = data;
  const bool isRegional = sdkhelper::Instance().sdk() == "taiguo";
  // The regional edition trusts the caller's flag, while other editions look the pid up in the
  // shared RechargeHis; there isRecharged affects just the description.
  const bool isUsedUp = isRegional ? isRecharged : std::ranges::count(RechargeHis, data->pid) > 0;
  GetChildComponent<Label>("lab_name")->SetText(data->name);
  GetChildComponent<Label>("lab_rmb")->SetText(PriceOf(*data, isRegional));
  GetChildComponent<Label>("lab_diamond")
      ->SetText(isRegional && data->mcash == 1 ? "1.82" : std::to_string(data->mcash));
  // The table text holds a backslash followed by the letter n, which becomes a real line break
  // here.
  GetChildComponent<Label>("lab_desc")
      ->SetText(Replace(DescriptionOf(*data, isRecharged, monthCardOverTime), "\\n", "\n"));
  // A ratio of 0 means no bonus, so the badge stays hidden even before the first purchase.
  GetChild("SpriteDouble")->SetActive(data->ratio != 0 && !isUsedUp);
  auto icon = GetChildComponent<Image>("Item/Background/tex_item");
  icon->SetTexture(LoadPicture("VipIconReview/" + data->pic));
  icon->SetMask(LoadPicture("VipIconReviewAlpha/" + data->pic));
  icon->SetSize(kIconSize, kIconSize);
  icon->node->SetLocalScale(Vector3(0.9f));
}
