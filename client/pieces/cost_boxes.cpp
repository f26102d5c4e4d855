/*
 * Shows a text or a price, waits for the player's choice and closes the window again. The message
 * boxes are filled in OnOpen from their arguments, and MessageHintWindow reports consent through
 * its callback. The gold exchange builds its options in OnInit, asks the shop in OnExchange and
 * tells its opener in onShopBuyRes, once the purchase is granted. Closing a window can destroy its
 * members, so what is needed afterwards is copied first.
 */
#include "client/pieces/cost_boxes.hpp"

#include "client/core/upstairs.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/shop.hpp"

using Qm::UIManager;

CLASS(ItemPurchaseMessageBox, UIWindow);
FIELDS(ItemPurchaseMessageBox, mMessage, mItemID);
CLASS(MessageHintWindow, UIWindow);
FIELDS(MessageHintWindow, m_ShowText, m_CallBack, needDiamondsNum, needGoldNum);
CLASS(MoneyExchangeWindow, UIWindow);
FIELDS(MoneyExchangeWindow, m_OnMoneyChange);

namespace {
constexpr int kGoldCode = 700001;
// Names of the settings that hold the size of each option. The order matters: the position of a
// toggle in m_ExchangeItems selects the name at the same position here.
constexpr const char* kSizes[] = {"GOLD_PACK1", "GOLD_PACK2", "GOLD_PACK3"};
}  // namespace

void ItemPurchaseMessageBox::OnOpen(Args pars) {
  SCRIPTED(ItemPurchaseMessageBox, OnOpen, pars);
  mMessage = pars.Get<std::string>(0);
  mItemID = pars.Get<int>(1);
  GetChildComponent<Label>("Board/Label")->SetText(mMessage);
  OnTap("Board/OK", {this, &ItemPurchaseMessageBox::onEnsure});
  OnTap("Board/Cancel", {this, &ItemPurchaseMessageBox::onCancel});
}

void ItemPurchaseMessageBox::onEnsure(Node* param) { SCRIPTED(ItemPurchaseMessageBox, onEnsure, param); }

void ItemPurchaseMessageBox::onCancel(Node* param) {
  SCRIPTED(ItemPurchaseMessageBox, onCancel, param);
  UIManager::CloseWindow(Name(), true);
}

void MessageHintWindow::OnOpen(Args pars) {
  SCRIPTED(MessageHintWindow, OnOpen, pars);
  // With any other number of arguments the fields keep what they held, and the box is drawn from
  // that.
  if (pars.size() == 4) {
    m_ShowText = pars.Get<std::string>(0);
    m_CallBack = pars.Get<OnBoolChange>(1, nullptr);
    needDiamondsNum = pars.Get<int>(2);
    needGoldNum = pars.Get<int>(3);
  }
  const std::string cost = "Mask/Background/Board/Cost";
  GetChild(cost)->SetActive(true);
  GetChild("Mask/Background/OKOne")->SetActive(false);
  OnTap("Mask/Background/OK", {this, &MessageHintWindow::OnOKClick});
  OnTap("Mask/Background/Cancel", {this, &MessageHintWindow::OnCancelClick});
  // The text carries a line break as a backslash followed by an n. Each such pair becomes two real
  // line breaks, which leaves an empty line between paragraphs.
  GetChildComponent<Label>(cost + "/Label")->SetText(Replace(m_ShowText, "\\n", "\n\n"));
  // Exactly one of the three parts is visible. 100 diamonds and 50 gold show Both, 100 and 0 show
  // Diamonds, 0 and 50 show Gold, and a price of nothing shows Gold with 0.
  GetChild(cost + "/Both")->SetActive(needDiamondsNum && needGoldNum);
  GetChild(cost + "/Diamonds")->SetActive(needDiamondsNum && !needGoldNum);
  GetChild(cost + "/Gold")->SetActive(!needDiamondsNum);
  for (const char* gold : {"/Both/Gold/LabelCost", "/Gold/LabelCost"})
    GetChildComponent<Label>(cost + gold)->SetText(std::to_string(needGoldNum));
  for (const char* diamonds : {"/Both/Diamond/LabelCost", "/Diamonds/Diamond/LabelCost"})
    GetChildComponent<Label>(cost + diamonds)->SetText(std::to_string(needDiamondsNum));
}

void MessageHintWindow::OnOKClick() {
  SCRIPTED(MessageHintWindow, OnOKClick);
  // Taken before the callback runs, as that may close this window itself, and Name() could then no
  // longer be called.
  const std::string name = Name();
  if (m_CallBack) m_CallBack(true);
  UIManager::CloseWindow(name, true);
}

void MessageHintWindow::OnCancelClick() {
  SCRIPTED(MessageHintWindow, OnCancelClick);
  UIManager::CloseWindow(Name(), true);
}

void MoneyExchangeWindow::Offer(int shortage, MethodCallback1 changed) {
  SCRIPTED_STATIC(MoneyExchangeWindow, Offer, shortage, changed);
  TopUI::Instance().ShowTip(shortage);
  if (Gold()->Sale) Upstairs::OfferGold(changed);
}

ShopDataManager::Entry MoneyExchangeWindow::Gold() {
  SCRIPTED_STATIC(MoneyExchangeWindow, Gold);
  return ShopDataManager::Instance().GetItemByItemId(kGoldCode);
}

void MoneyExchangeWindow::OnInit() {
  SCRIPTED(MoneyExchangeWindow, OnInit);
  OnTap("ButtonExchange", {this, &MoneyExchangeWindow::OnExchange});
  OnTap("ButtonCancel", {this, &MoneyExchangeWindow::OnCancel});
  purchase.Watch<Qm::CS_PacketItemShopBuyRes>(*this, {this, &MoneyExchangeWindow::onShopBuyRes});
  const auto entry = Gold();
  for (auto* name : kSizes) {
    const int size = Helper::GetGlobalConfig(name);
    // The option isn't in the list yet, so the size is its own index: Option0, Option1, Option2.
    const std::string option = Format("Option{0}", m_ExchangeItems.size());
    m_ExchangeItems.push_back(GetChildComponent<Toggle>(option));
    GetChildComponent<Label>(option + "/lab_count")->SetText(std::to_string(entry->Times * size));
    // Both figures grow with the size: if Times is 1000, Cost 10 and the size 5, the option shows
    // 5000 gold for 50. The cost is widened to 64 bits before it is multiplied.
    PriceTag::Show(GetChild(option + "/Price"), entry->CostType, std::int64_t{entry->Cost} * size);
  }
}

void MoneyExchangeWindow::OnOpen(Args pars) {
  SCRIPTED(MoneyExchangeWindow, OnOpen, pars);
  // A missing callback is only logged. The exchange still works, as onShopBuyRes tests for it.
  if (!pars.size()) LogError("MoneyExchangeWindow don't set call back!");
  m_OnMoneyChange = pars.Get<MethodCallback1>(0, nullptr);
  // Today's offer needs both its text and its action, so it appears only with all three arguments.
  GetChild("Today")->SetActive(pars.size() == 3);
  if (pars.size() != 3) return;
  GetChildComponent<Label>("Today/Face/Label")->SetText(pars.Get<std::string>(1));
  OnTap("Today", {this, [this, take = pars.Get<MethodCallback1>(2)] {
                    auto taken = take;  // closing the window destroys this listener
                    OnCancel();
                    taken();
                  }});
}

void MoneyExchangeWindow::OnExchange() {
  SCRIPTED(MoneyExchangeWindow, OnExchange);
  auto chosen = std::ranges::find_if(m_ExchangeItems, [](auto& option) { return option->Value(); });
  // With no option switched on there is no size to buy, and the window stays as it is.
  if (chosen == m_ExchangeItems.end()) return;
  const int size = Helper::GetGlobalConfig(kSizes[chosen - m_ExchangeItems.begin()]);
  // With enough diamonds the window stays open until the answer reaches onShopBuyRes. With too few
  // it closes and the player is offered a top-up instead.
  if (RoleManager::Instance().SelfData()->Diamond >= Gold()->Cost * size) return purchase.Ask(*Gold(), size);
  OnCancel();
  Upstairs::OfferTopUp();
}

void MoneyExchangeWindow::OnCancel() {
  SCRIPTED(MoneyExchangeWindow, OnCancel);
  UIManager::CloseWindow(Name(), true);
}

void MoneyExchangeWindow::onShopBuyRes(const Bytes& ms) {
  SCRIPTED(MoneyExchangeWindow, onShopBuyRes, ms);
  // An answer that grants nothing leaves the window open, so another amount can be tried.
  if (!purchase.IsGranted(ms)) return;
  // Copied because OnCancel closes the window that owns the member. The opener is told last, when
  // the window is out of its way.
  auto changed = m_OnMoneyChange;
  OnCancel();
  if (changed) changed();
}
