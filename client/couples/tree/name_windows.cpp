// The name of the couple below the lovers' tree, and a tip that the partner is online.
#include "client/couples/couple_edits.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/widgets/follow.hpp"

using namespace Qm;

namespace {
enum Language { kEmptyName = 2401, kForbiddenName = 2402, kLoverIsHere = 4231, kDarlingIsHere = 4232 };
}  // namespace

// Opened with [couple, name]. A tap renames the own couple.
class CoupleNameWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onCoupleChange(Args ob);
  void setUI();
  void OnBtnClick();

  int _coupleid = 0;
  std::string _name;
  // True while the plate follows the live name in LoversTreeMgr; false while it shows `_name`,
  // which came with the message.
  bool _isMine = true;
};
CLASS(CoupleNameWindow, UIWindow);
FIELDS(CoupleNameWindow, _coupleid, _name, _isMine);

namespace {
const std::string kPlate = "Container/BottomLeft/Container/Anchor/";
}  // namespace

void CoupleNameWindow::OnInit() {
  SCRIPTED(CoupleNameWindow, OnInit);
  UIWindow::OnInit();
  Listen(MH_LoversTree, MA_CoupleChange, {this, &CoupleNameWindow::onCoupleChange});
}

void CoupleNameWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleNameWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  OnTap(kPlate + "LabelCoupleName/Sprite", {this, &CoupleNameWindow::OnBtnClick});
  // Gives the parameters the form of an MA_CoupleChange message, so opening and later changes
  // share one path. [12, "Sun"] becomes [NameBoardChange, 12, "Sun"]; no parameters leave the tag
  // alone, which means the own couple.
  Args change{UITag::NameBoardChange};
  for (auto& value : pars) change.Add(value);
  onCoupleChange(change);
}

// NameBoardChange selects whose name the plate shows. The tags ALL and Modify report a change of
// the own couple, so they redraw the plate only while it shows that couple, and other tags are
// ignored.
void CoupleNameWindow::onCoupleChange(Args ob) {
  SCRIPTED(CoupleNameWindow, onCoupleChange, ob);
  const auto tag = ob.Get<UITag>(0, UITag::ALL);
  if (tag == UITag::NameBoardChange) {
    if (ob.size() >= 3) {
      _coupleid = ob.Get<int>(1);
      // A value that is not a string counts as an empty name.
      _name = ob[2].Is<std::string>() ? ob.Get<std::string>(2) : "";
    }
    // Couple 0 counts as the own one. If the player has none, setUI then hides the plate.
    _isMine = ob.size() < 3 || _coupleid == 0 ||
              _coupleid == static_cast<int>(RoleManager::Instance().SelfData()->CoupleID);
  } else if (!_isMine || (tag != UITag::ALL && tag != UITag::Modify)) {
    return;
  }
  setUI();
}

void CoupleNameWindow::setUI() {
  SCRIPTED(CoupleNameWindow, setUI);
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  // Another couple needs no data from LoversTreeMgr. For the own one `couple` must be present,
  // since its name is read below.
  const bool isShown = !_isMine || (RoleManager::Instance().SelfData()->CoupleID && couple);
  GetChild(kPlate + "LabelCoupleName")->SetActive(isShown);
  GetChild(kPlate + "ButtonModify")->SetActive(isShown && _isMine);
  if (isShown) GetChildComponent<Label>(kPlate + "LabelCoupleName")->SetText(_isMine ? couple->name : _name);
}

void CoupleNameWindow::OnBtnClick() {
  SCRIPTED(CoupleNameWindow, OnBtnClick);
  // A tap on another couple's name does nothing.
  if (_isMine) UIManager::OpenWindow("CoupleModiyNameWindow");
}

// Renames the player's couple. Stays open until the server accepts the name.
class CoupleModiyNameWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnOKClick();
  void OnNOClick();

  Ref<InputField> _couplenameInput;

 private:
  // The text this window put into the field on opening, and the last name it sent. The answer
  // handler uses them to tell the player's own change from the partner's.
  std::string shownName, sentName;
};
CLASS(CoupleModiyNameWindow, UIWindow);
FIELDS(CoupleModiyNameWindow, _couplenameInput);

void CoupleModiyNameWindow::OnInit() {
  SCRIPTED(CoupleModiyNameWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketCoupleModifyRes>([this](const Bytes& stream) {  // LoversTreeMgr shows errors
    const auto answer = Message::Read<CS_PacketCoupleModifyRes>(stream);
    // The default value means success. After an error the window stays open for another try.
    if (answer->res != ret_error_code{}) return;
    // After "Rose" was sent, the answer "Rose" closes the window, while "Lily" must come from the
    // partner. The test for an empty sentName keeps an empty name from matching before anything
    // was sent.
    if (!sentName.empty() && answer->name == sentName) return OnNOClick();
    Follow(*_couplenameInput, shownName, answer->name);  // the partner has renamed the couple
  });
}

void CoupleModiyNameWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleModiyNameWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  _couplenameInput = GetChildComponent<InputField>("Mask/InputCoupleName");
  _couplenameInput->SetValue(couple ? couple->name : "");
  // Read back from the field, so that it equals what the field holds even if SetValue alters the
  // text.
  shownName = _couplenameInput->Value();
  _couplenameInput->onSubmit.Set({this, &CoupleModiyNameWindow::OnOKClick});
  OnTap("Mask/ButtonOK", {this, &CoupleModiyNameWindow::OnOKClick});
  OnTap("Mask/ButtonNO", {this, &CoupleModiyNameWindow::OnNOClick});
}

void CoupleModiyNameWindow::OnOKClick() {
  SCRIPTED(CoupleModiyNameWindow, OnOKClick);
  std::string name = _couplenameInput->Value();
  auto couple = LoversTreeMgr::Ins().coupleInfo;
  // Compared before the spaces are removed: an old name "A B" left as it was closes the window and
  // is not sent as "AB".
  if (!couple || name == couple->name) return OnNOClick();  // unchanged, even if it has spaces
  // ValidateText returns the permitted form of the text, so a difference means that something in
  // it was refused.
  if (ChatManager::Instance().ValidateText(name) != name) return TopUI::Instance().ShowTip(kForbiddenName);
  // Removes spaces, tabs and line ends inside the name too: " A B " becomes "AB". A name of spaces
  // alone ends up empty and gets the tip below.
  std::erase_if(
      name, [](char letter) { return std::string_view("\n\r\t ").find(letter) != std::string_view::npos; });
  if (name.empty()) return TopUI::Instance().ShowTip(kEmptyName);
  // Stored before the request goes out, because the answer is compared with it.
  sentName = name;
  CoupleEdits::Rename(name);
}

// Also the way out after success and for an unchanged name, so it must not undo anything.
void CoupleModiyNameWindow::OnNOClick() {
  SCRIPTED(CoupleModiyNameWindow, OnNOClick);
  UIManager::CloseWindow(Name(), true);
}

// Tells that the partner is online. Closes by itself.
class CoupleOnlineTip : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void AutoClose(Args pars);
};
CLASS(CoupleOnlineTip, UIWindow);

void CoupleOnlineTip::OnOpen(Args pars) {
  SCRIPTED(CoupleOnlineTip, OnOpen, pars);
  constexpr float kStays = 3.9f;
  UIWindow::OnOpen(pars);
  auto& couples = LoversTreeMgr::Ins();
  // Without couple data the pair counts as unmarried, which selects the second background and the
  // text for lovers.
  const bool isMarried =
      couples.coupleInfo && couples.coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  GetChild("Container/root/bg1")->SetActive(isMarried);
  GetChild("Container/root/bg2")->SetActive(!isMarried);
  GetChildComponent<Label>("Container/root/tip")
      ->SetText(Format(Helper::GetLanguage(isMarried ? kDarlingIsHere : kLoverIsHere), couples.couplename()));
  // Drops the timer of an earlier opening. Otherwise a tip opened again after 3 seconds would
  // close 0.9 seconds later instead of staying for the full 3.9.
  TimerManager::Instance().DelTimer({this, &CoupleOnlineTip::AutoClose});
  TimerManager::Instance().AddTimer(kStays, {this, &CoupleOnlineTip::AutoClose});
}

void CoupleOnlineTip::AutoClose(Args pars) {
  SCRIPTED(CoupleOnlineTip, AutoClose, pars);
  UIManager::CloseWindow(Name(), true);
}
