// Red packets sent to guests at a wedding.
#include "client/core/texts.hpp"
#include "client/model/couples/hong_bao_mgr.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/protocol/messages/blessings.hpp"

using namespace Qm;

// Opened with a guest's id; can also send to all guests.
class SendRedPackets : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onAllSelect();
  void onRedSelect();
  void setTip();
  void OnOkClick();
  void OnCloseClick();

  // Static, so the choice outlives the window. OnOkClick stores it before asking, so it is kept
  // even when the request is not sent.
  static inline bool _value1 = false;  // last choice: send to all guests
  static inline int _slot1 = 0;        // size chosen last
  int _sendusersn = 0;
  Ref<Label> _nameLabel, _tipLabel;
  Ref<Toggle> _allSend, _redPacket1, _redPacket2, _redPacket3;
  std::string _sendusername, _allusername;

 private:
  static std::vector<int> Guests();
  // Sizes count from 0 but the config keys from 1: size 2 reads RED_PACKET3.
  static int Price(int size) { return Helper::GetGlobalConfig("RED_PACKET" + std::to_string(size + 1)); }
  // Checks from the largest down; with neither of the upper two toggles on, the result is 0, the
  // smallest.
  int Size() { return _redPacket3->Value() ? 2 : _redPacket2->Value() ? 1 : 0; }
};
CLASS(SendRedPackets, UIWindow);
FIELDS(SendRedPackets, _value1, _slot1, _sendusersn, _nameLabel, _tipLabel, _allSend, _redPacket1,
       _redPacket2, _redPacket3, _sendusername, _allusername);

// Skips the first two slots, which belong to the couple, and slots whose id is 0. With six slots
// it looks at 2 to 5. Outside a room the list is empty.
std::vector<int> SendRedPackets::Guests() {
  constexpr int kCouple = 2;
  std::vector<int> guests;
  if (const auto& room = Room::CurrentRoom())
    for (int slot = kCouple; slot < std::ssize(room->Players); ++slot)
      if (const int usersn = room->SlotID(slot)) guests.push_back(usersn);
  return guests;
}

void SendRedPackets::OnInit() {
  SCRIPTED(SendRedPackets, OnInit);
  Listen(MH_Room, MA_Refresh, [this](Args) { onAllSelect(); });  // keeps the shown price up to date
}

void SendRedPackets::OnOpen(Args pars) {
  SCRIPTED(SendRedPackets, OnOpen, pars);
  constexpr int kPrice = 251, kAllGuests = 2505;
  _sendusersn = pars.Get<int>(0);
  UIWindow::OnOpen(pars);
  OnTap("Mask/ButtonClose", {this, &SendRedPackets::OnCloseClick});
  OnTap("Mask/ButtonOK", {this, &SendRedPackets::OnOkClick});
  _nameLabel = GetChildComponent<Label>("Mask/LabelName");
  _tipLabel = GetChildComponent<Label>("Mask/LabelTip");
  _allSend = GetChildComponent<Toggle>("Mask/ToggleAll");
  // Pointers to the members, so the loop fills the fields themselves. The index is also the size
  // given to Price.
  Ref<Toggle>* const sizes[] = {&_redPacket1, &_redPacket2, &_redPacket3};
  for (int size = 0; size < std::ssize(sizes); ++size) {
    const std::string toggle = "Mask/Toggle" + std::to_string(size + 1);
    *sizes[size] = GetChildComponent<Toggle>(toggle);
    GetChildComponent<Label>(toggle + "/LabelPrice")
        ->SetText(Format(Helper::GetLanguage(kPrice), Price(size)));
  }
  // Clears the name of an earlier opening; it stays empty when there is no room or the guest has
  // no slot in it.
  _sendusername.clear();
  if (const auto& room = Room::CurrentRoom())
    if (const int slot = room->IDSlot(_sendusersn); slot >= 0)
      _sendusername = room->Players.at(static_cast<std::size_t>(slot))->baseinfo->nick;
  _allusername = Helper::GetLanguage(kAllGuests);
  // Labels, toggles and names are all set by now, as onAllSelect and setTip need them if a
  // callback runs.
  _allSend->SetChange({this, &SendRedPackets::onAllSelect});
  _allSend->SetValue(_value1);
  // The stored size is clamped to 0..2, so it is a valid index into sizes.
  for (auto* size : sizes) (*size)->SetChange({this, &SendRedPackets::onRedSelect});
  (*sizes[std::clamp(_slot1, 0, 2)])->SetValue(true);
  // Called directly, so name and cost are written even if setting the toggles changed nothing.
  onAllSelect();
}

void SendRedPackets::onAllSelect() {
  SCRIPTED(SendRedPackets, onAllSelect);
  _nameLabel->SetText(_allSend->Value() ? Format(_allusername, Guests().size()) : _sendusername);
  setTip();
}

void SendRedPackets::onRedSelect() {
  SCRIPTED(SendRedPackets, onRedSelect);
  setTip();
}

void SendRedPackets::setTip() {
  SCRIPTED(SendRedPackets, setTip);
  constexpr int kCosts = 9153;
  // Held in 64 bits, so the product below is too. Five guests at a price of 20 cost 100; a single
  // receiver costs 20.
  const std::int64_t receivers = _allSend->Value() ? std::ssize(Guests()) : 1;
  _tipLabel->SetText(Format(Helper::GetLanguage(kCosts), receivers * Price(Size())));
}

void SendRedPackets::OnOkClick() {
  SCRIPTED(SendRedPackets, OnOkClick);
  constexpr int kRedPacket = 9154;
  _value1 = _allSend->Value();
  _slot1 = Size();
  const int amount = Price(_slot1);
  // Taken once, so the request and the reports below cover the same people even if the room
  // changes.
  const auto receivers = _value1 ? Guests() : std::vector<int>{_sendusersn};
  const bool isSent = HongBaoMgr::Instance().givenByHand.Ask<CS_PacketCoupleHongBaoReq>([&](auto& request) {
    request.usersn = receivers;
    // Runs parallel to usersn: three receivers at 20 give {20, 20, 20}.
    request.mcash.assign(receivers.size(), static_cast<std::uint32_t>(amount));
    request.allpeople = _value1;
  });
  // If nothing was sent, the window stays open and no spending is reported.
  if (!isSent) return;
  // The reports below use just local values, so the window can close first.
  OnCloseClick();
  for (std::size_t i = 0; i < receivers.size(); ++i)
    AliCollection::consumeCoins(Helper::GetLanguage(kRedPacket), Helper::GetLanguage(Texts::kDiamonds),
                                amount);
}

void SendRedPackets::OnCloseClick() {
  SCRIPTED(SendRedPackets, OnCloseClick);
  UIManager::CloseWindow(Name(), true);
}
