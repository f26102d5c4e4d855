/*
 * Shows the price of a blessing and turns a tap on OK into a request with the typed words. isSent
 * links the two halves: onOKClick sets it, and the listener from OnInit closes the window only on
 * a success after that. Taps on the close button and accepted answers both end in onNOClick.
 */
#include "client/core/texts.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/protocol/messages/blessings.hpp"

using namespace Qm;

// Sends a blessing to a couple, and stays open until the server accepts. Opened with [couple, price].
class SendCoupleBlessWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onOKClick();
  void onNOClick();

  int _coupleid = 0, _cost = 0;

 private:
  // Without this, the answer to a blessing asked elsewhere through LoversTreeMgr could close the
  // window.
  bool isSent = false;
};
CLASS(SendCoupleBlessWindow, UIWindow);
FIELDS(SendCoupleBlessWindow, _coupleid, _cost);

void SendCoupleBlessWindow::OnInit() {
  SCRIPTED(SendCoupleBlessWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketBlessRes>([this](const Bytes& stream) {  // LoversTreeMgr shows errors
    if (isSent && Message::Read<CS_PacketBlessRes>(stream)->res == ret_error_code{}) onNOClick();
  });
}

void SendCoupleBlessWindow::OnOpen(Args pars) {
  SCRIPTED(SendCoupleBlessWindow, OnOpen, pars);
  constexpr int kBlessings = 2291;
  UIWindow::OnOpen(pars);
  _coupleid = pars.Get<int>(0, _coupleid);
  _cost = pars.Get<int>(1, _cost);
  GetChildComponent<Label>("mask/LabelCost")->SetText(std::to_string(_cost));
  // A price of 5 shows LabelCost, and 0 shows LabelNoCost.
  GetChild("mask/LabelCost")->SetActive(_cost > 0);
  GetChild("mask/LabelCost/stone")->SetActive(false);
  GetChild("mask/LabelNoCost")->SetActive(_cost < 1);
  OnTap("mask/ButtonOK", {this, &SendCoupleBlessWindow::onOKClick});
  OnTap("mask/ButtonClose", {this, &SendCoupleBlessWindow::onNOClick});
  AliCollection::Instance().Push("bless", [cost = _cost] {
    AliCollection::consumeCoins(Helper::GetLanguage(kBlessings), Helper::GetLanguage(Texts::kGold), cost);
  });
}

void SendCoupleBlessWindow::onOKClick() {
  SCRIPTED(SendCoupleBlessWindow, onOKClick);
  if (!_coupleid) return onNOClick();
  // The |= keeps an earlier true when a second tap's Ask returns false.
  isSent |= LoversTreeMgr::Ins().blessing.Ask<CS_PacketBlessReq>([&](auto& request) {
    request.coupleid = _coupleid;
    request.content = Helper::ValidateText(GetChildComponent<InputField>("mask/Input")->Value(), false);
  });
}

void SendCoupleBlessWindow::onNOClick() {
  SCRIPTED(SendCoupleBlessWindow, onNOClick);
  UIManager::CloseWindow(Name(), true);
}
