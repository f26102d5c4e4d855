/*
 * Fills numbered item nodes with either the first-pay levels or the normal ones, and requests
 * payment for the level whose button is tapped. The choice of list is made once in OnOpen and
 * remembered in isFirstPay. A tap finds its level through the number in the node name, so the
 * numbering and the list order have to agree.
 */
#include "client/model/pay/pay_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"

// A short list of diamond packs to buy.
class Pay : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClickClosePay();
  void OnClickPayLevel(Node* button);

 private:
  void ShowPurchaseOption(int number, const std::string& diamonds, unsigned price);
  bool isFirstPay = false;  // state when the levels were shown, so that a tap buys what is seen
};
CLASS(Pay, UIWindow);

void Pay::OnOpen(Args pars) {
  SCRIPTED(Pay, OnOpen, pars);
  OnTap("Mask/TopLeft/btnClose", {this, &Pay::OnClickClosePay});
  isFirstPay = !RoleManager::Instance().SelfData()->HasFirstPay;
  GetChildComponent<Sprite>("Mask/TopLeft/Title/Sprite")
      ->SetSprite(isFirstPay ? "word_shouchong" : "word_chongzhi");
  // Counts from 1 to match the node names payItem1, payItem2 and so on; OnClickPayLevel turns the
  // number back into a list position.
  int number = 0;
  if (isFirstPay)
    for (auto& level : *PayManager::Ins().FirstPayLevelList())
      ShowPurchaseOption(++number, Format("{0}X{1}", level->DiamondsNum(), level->Times()), level->Rmb());
  else
    for (auto& level : *PayManager::Ins().NormalPayLevelList())
      ShowPurchaseOption(++number, std::to_string(level->DiamondsNum()), level->Rmb());
  TopUI::Instance().Show({TopName::Riches});
  TopUI::Instance().HideHorseLamp();
}

void Pay::ShowPurchaseOption(int number, const std::string& diamonds, unsigned price) {
  const std::string item = "Mask/background/Board/payItem" + std::to_string(number);
  GetChild(item)->SetActive(true);
  GetChildComponent<Label>(item + "/Label")->SetText(diamonds);
  GetChildComponent<Label>(item + "/btn/costLab")->SetText("￥" + std::to_string(price));
  OnTap(item + "/btn", {this, &Pay::OnClickPayLevel});
}

void Pay::OnClickClosePay() {
  SCRIPTED(Pay, OnClickClosePay);
  Qm::UIManager::ReturnOpenWindow();
}

void Pay::OnClickPayLevel(Node* button) {
  SCRIPTED(Pay, OnClickPayLevel, button);
  auto& manager = PayManager::Ins();
  // The button sits directly under its payItem node, whose last character gives the place:
  // payItem3 yields '3' - '1' = 2, the third level. This relies on single-digit numbers.
  const std::size_t place = button->Parent()->name.back() - '1';
  // Has to read the same list that OnOpen displayed; at() throws if the place lies past its end.
  const unsigned id = isFirstPay ? manager.FirstPayLevelList()->at(place)->Id()
                                 : manager.NormalPayLevelList()->at(place)->Id();
  LogInfo("firstPayLevel ==" + std::to_string(id));
  manager.RequestPay(id, isFirstPay);
}
