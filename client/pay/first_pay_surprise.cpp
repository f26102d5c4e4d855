/*
 * Shows one of three buttons for the first-payment gift, depending on what the server reports
 * about the player's payments. Opening hides the buttons, lets the script fill in the gift and
 * asks for the recharge state; the answer then picks the button. Paying leads on to
 * RechargeWindow. Collecting sends a reward request, and a good answer shows a tip, asks for the
 * state again, hands the item lists to PetManager and closes the window.
 */
#include "client/model/items/item_texts.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pay/recharge_window.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

// The gift for the first payment: leads to the products, and later grants the gift.
class FirstPaySurprise : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void setItems();  // implemented in Lua
  void sendRechargeInfoReq();
  void onRechargeInfoRes(const Bytes& ms);
  void onGetRewardRes(const Bytes& ms);
  void onBtnCloseClicked(Node* go);
  void onBtnPayClicked(Node* go);
  void onBtnGetClicked(Node* go);
  void onRewardItemClicked();

  std::vector<std::shared_ptr<FirstPayItemInfo>> rewardItems;
  std::vector<int> itemCodes, itemCount;

 private:
  static constexpr int kGiftLevel = 0;  // the gift's VIP level in requests
  void ShowOneButton(std::string_view button);
};
CLASS(FirstPaySurprise, UIWindow);
FIELDS(FirstPaySurprise, rewardItems, itemCodes, itemCount);

void FirstPaySurprise::OnInit() {
  SCRIPTED(FirstPaySurprise, OnInit);
  Listen<CS_PacketRechargeInfoRes>({this, &FirstPaySurprise::onRechargeInfoRes});
  Listen<CS_PacketVipOnceRewardGetRes>({this, &FirstPaySurprise::onGetRewardRes});
  OnTap("Mask/Board/btn_close", {this, &FirstPaySurprise::onBtnCloseClicked});
  OnTap("Mask/Board/btn_pay", {this, &FirstPaySurprise::onBtnPayClicked});
  OnTap("Mask/Board/btn_get", {this, &FirstPaySurprise::onBtnGetClicked});
}

void FirstPaySurprise::OnOpen(Args pars) {
  SCRIPTED(FirstPaySurprise, OnOpen, pars);
  // An empty name equals none of the three, so no button can be tapped before the server has
  // answered.
  ShowOneButton({});
  setItems();
  AskWhileOpen::Now(Root, {this, &FirstPaySurprise::sendRechargeInfoReq});
}

void FirstPaySurprise::ShowOneButton(std::string_view button) {
  for (std::string name : {"btn_pay", "btn_get", "btn_hasget"})
    GetChild("Mask/Board/" + name)->SetActive(name == button);
}

void FirstPaySurprise::setItems() { SCRIPTED(FirstPaySurprise, setItems); }

void FirstPaySurprise::sendRechargeInfoReq() {
  SCRIPTED(FirstPaySurprise, sendRechargeInfoReq);
  Client::Send<CS_PacketRechargeInfoReq>();
}

void FirstPaySurprise::onRechargeInfoRes(const Bytes& ms) {
  SCRIPTED(FirstPaySurprise, onRechargeInfoRes, ms);
  auto answer = Message::Read<CS_PacketRechargeInfoRes>(ms);
  // Less than 1 paid brings up the offer to pay; otherwise the list of collected levels decides.
  // With recharge 6 and gotvipreward {1, 2} the gift is still waiting and btn_get shows; with {0,
  // 1} it is btn_hasget.
  ShowOneButton(answer->recharge < 1                                   ? "btn_pay"
                : std::ranges::count(answer->gotvipreward, kGiftLevel) ? "btn_hasget"
                                                                       : "btn_get");
}

void FirstPaySurprise::onGetRewardRes(const Bytes& ms) {
  SCRIPTED(FirstPaySurprise, onGetRewardRes, ms);
  auto answer = Message::Read<CS_PacketVipOnceRewardGetRes>(ms);
  // RechargeWindow sends the same request for its VIP levels, which start at 1, so answers for
  // those are dropped here before their error code is looked at.
  if (answer->viplevel != kGiftLevel || !Helper::CheckServerErrorCode(answer->res)) return;
  TopUI::Instance().ShowTip(Texts::kGiftIsYours);
  sendRechargeInfoReq();
  PetManager::Instance().openPetResolve(itemCodes, itemCount);
  UIManager::CloseWindow(Name());
}

void FirstPaySurprise::onBtnCloseClicked(Node* go) {
  SCRIPTED(FirstPaySurprise, onBtnCloseClicked, go);
  UIManager::CloseWindow(Name());
}

void FirstPaySurprise::onBtnPayClicked(Node* go) {
  SCRIPTED(FirstPaySurprise, onBtnPayClicked, go);
  UIManager::CloseWindow(Name());
  // The parameter reaches RechargeWindow::setPanel, so the player lands on the products and not on
  // the VIP levels.
  UIManager::OpenWindow("RechargeWindow", {RechargeWindow::kProducts});
}

void FirstPaySurprise::onBtnGetClicked(Node* go) {
  SCRIPTED(FirstPaySurprise, onBtnGetClicked, go);
  AskedOnce::Ask<CS_PacketVipOnceRewardGetReq>([](auto& request) { request.viplevel = kGiftLevel; });
}

void FirstPaySurprise::onRewardItemClicked() {
  SCRIPTED(FirstPaySurprise, onRewardItemClicked);
  // Loops over a copy, whose shared pointers keep the rows alive even if the tap leads to
  // rewardItems being refilled.
  for (auto entry : std::vector(rewardItems))
    if (entry->btn.get() == Button::Current()) return entry->TryOnOrShowTip();
}
