#include "client/pieces/prices.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/cost_boxes.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(PriceTag, Object);
CLASS(CostDisplay, Object);

bool Prices::CanPay(CostType money, std::int64_t price, Shortage texts) {
  auto me = RoleManager::Instance().SelfData();
  const int shortage = money == CostType::Gold && me->Gold < price         ? texts.gold
                       : money == CostType::Diamond && me->Diamond < price ? texts.diamonds
                                                                           : 0;
  if (shortage && money == CostType::Gold)
    MoneyExchangeWindow::Offer(shortage, nullptr);
  else if (shortage)
    TopUI::Instance().ShowTip(shortage);
  return !shortage;
}

void PriceTag::Show(Node* tag, CostType money, std::int64_t amount) {
  SCRIPTED_STATIC(PriceTag, Show, tag, money, amount);
  Ref(tag)->Need("spr_diamond")->SetActive(amount && money == CostType::Diamond);
  tag->Need("spr_gold")->SetActive(amount && money != CostType::Diamond);
  tag->Need("lab_price")->Need<Label>()->SetText(amount ? std::to_string(amount) : "");
  tag->Need("Free")->SetActive(!amount);
}

void CostDisplay::Show(Node* parent, std::int64_t gold, std::int64_t diamonds) {
  SCRIPTED_STATIC(CostDisplay, Show, parent, gold, diamonds);
  auto write = [&](const char* path, std::int64_t amount) {
    parent->Need(path)->Need<Label>()->SetText(std::to_string(amount));
  };
  Ref(parent)->Need("Cost")->SetActive(gold && diamonds);
  write("Cost/juchi/gold/CutOffLab", gold);
  write("Cost/juchi/gem/CutOffLab", diamonds);
  parent->Need("OneCost")->SetActive(!gold || !diamonds);
  parent->Need("OneCost/gold")->SetActive(gold != 0);
  parent->Need("OneCost/gem")->SetActive(gold == 0);
  write("OneCost/CutOffLab", gold ? gold : diamonds);
}
