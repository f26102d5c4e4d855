/*
 * Queues received red packets and steps through them as the player taps OK. Packets enter through
 * AddGain, called by Tip for a given packet and by OnOpen for one taken from the manager's waiting
 * list. AddGain runs setCurGain after queueing, and an OK tap runs it again while _gains still
 * holds something. Once _gains is empty, the tap closes the window.
 */
#include <deque>

#include "client/model/couples/lovers_tree_mgr.hpp"
#include "engine/widgets/second_taps.hpp"

using namespace Qm;

// Shows the player's received red packets, one by one. Opening takes the oldest kept by LoversTreeMgr;
// scripts can add others with Tip.
class RecvRedPacketsTip : public UIWindow {
 public:
  struct Gain {
    std::string name;  // sender
    int gain = 0;      // diamonds
  };

  static void Tip(std::string name, int coin);
  void OnOpen(Args pars) override;
  void AddGain(std::string name, int coin);
  void setCurGain();
  void onOKClick();

  Ref<Label> _name, _gain;
  std::vector<std::shared_ptr<Gain>> _gains;
  Held<Gain> _cur;
};
CLASS(RecvRedPacketsTip, UIWindow);
FIELDS(RecvRedPacketsTip, _name, _gain, _gains, _cur);
MAY_BE_NONE(RecvRedPacketsTip, _cur);
RECORD(RecvRedPacketsTip::Gain);
FIELDS(RecvRedPacketsTip::Gain, name, gain);

void RecvRedPacketsTip::Tip(std::string name, int coin) {
  SCRIPTED_STATIC(RecvRedPacketsTip, Tip, name, coin);
  constexpr const char* kTip = "RecvRedPacketsTip";
  const auto tip = UIManager::GetWindow<RecvRedPacketsTip>();
  // OnOpen may queue a waiting packet of its own, so the one given here comes after it. The next
  // line uses the window unchecked, so it must exist once OpenWindow returns.
  if (!tip || !tip->IsOpen()) UIManager::OpenWindow(kTip);
  UIManager::GetWindow<RecvRedPacketsTip>()->AddGain(name, coin);
}

void RecvRedPacketsTip::OnOpen(Args pars) {
  SCRIPTED(RecvRedPacketsTip, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _name = GetChildComponent<Label>("mask/LabelName");
  _gain = GetChildComponent<Label>("mask/LabelCoin");
  OnTap("mask/ButtonOK", {this, &RecvRedPacketsTip::onOKClick});
  auto& waiting = LoversTreeMgr::Ins().redPacketGains;
  if (waiting.empty()) return;
  // Copied, not bound by reference, because the erase below removes the front element.
  auto oldest = waiting.front();
  waiting.erase(waiting.begin());
  // Sent after the erase, so listeners that read the list find it already shortened.
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange, {UITag::RedPacket});
  AddGain(oldest->_name, oldest->_mcash);
}

void RecvRedPacketsTip::AddGain(std::string name, int coin) {
  SCRIPTED(RecvRedPacketsTip, AddGain, name, coin);
  _gains.push_back(std::make_shared<Gain>(Gain{name, coin}));
  setCurGain();
}

void RecvRedPacketsTip::setCurGain() { SCRIPTED(RecvRedPacketsTip, setCurGain); }

void RecvRedPacketsTip::onOKClick() {
  SCRIPTED(RecvRedPacketsTip, onOKClick);
  _cur = nullptr;
  if (_gains.empty()) return void(UIManager::CloseWindow(Name(), true));
  SecondTaps::Ignore();  // a double tap would skip a packet
  setCurGain();
}
