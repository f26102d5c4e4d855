// A proposal: the words, the wait for an answer, and the partner's choice.
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/world/scene/effect_target.hpp"

using namespace Qm;

// The form for a proposal; stays open until the server accepts. Opened with [ring].
class CoupleProposeWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void sendCoupleReq(int type);  // 0 plain, 1 with a banner for the whole town
  void onCloseClick();
  void onOKClick();
  void onOK2Click();
  void onCoupleMarriageRes(const Bytes& ms);

  int _ringId = 0;

 private:
  void OpenCourtingPanel();
  // Gets the outcome of a request made in sendCoupleReq. A true isGranted moves on to the courting
  // panel; a false one leaves the form open with its words, for another try.
  AwaitedAnswer awaited{[this](bool isGranted) {
    AwaitedAnswer::Say(isGranted);
    if (isGranted) OpenCourtingPanel();
  }};
};
CLASS(CoupleProposeWindow, UIWindow);
FIELDS(CoupleProposeWindow, _ringId);

// Base for both sides of a proposal with a banner: names and ring. Closes if the couple separates.
class ProposalBoard : public UIWindow {
 public:
  void OnInit() override;
  void onCloseClick();
  // OnInit registers this one name for both boards, and the virtual call picks the board's own
  // handling.
  virtual void onCoupleMarriageReplyRes(const Bytes& ms) = 0;

  int _ringId = 0;
  Ref<Label> name1Lab, name2Lab, countLab, blessLab;
  Ref<Image> itemTex;
  Ref<Node> diamondGO, goldGO;

 protected:
  void ShowRing(int ring);
  void ShowOwnNames();
  virtual bool IsOver() { return !LoversTreeMgr::Ins().coupleInfo; }

 private:
  void OnCoupleChange(Args pars);
};
CLASS(ProposalBoard, UIWindow);
FIELDS(ProposalBoard, _ringId, name1Lab, name2Lab, countLab, blessLab, itemTex, diamondGO, goldGO);

// The proposer's board. Opened with [ring]; others see it briefly, opened with [ring, name, name].
class CoupleProposeWaitingWindow : public ProposalBoard {
 public:
  void OnOpen(Args pars) override;
  void cbShowEff(Args pars);
  void cbClose(Args pars);
  void onCoupleMarriageReplyRes(const Bytes& ms) override;

  Ref<Node> failGO, boardGO, bgGO;
  Ref<Label> name1FailLab, name2FailLab;
};
CLASS(CoupleProposeWaitingWindow, ProposalBoard);
FIELDS(CoupleProposeWaitingWindow, failGO, boardGO, bgGO, name1FailLab, name2FailLab);

// The partner's board, to accept or refuse. Opened with the ring.
class CoupleProposeSelectWindow : public ProposalBoard {
 public:
  void OnOpen(Args pars) override;
  void onYesClick();
  void onNoClick();
  void onCoupleMarriageReplyRes(const Bytes& ms) override;

 protected:
  bool IsOver() override;  // true even if the result was lost on disconnecting
};
CLASS(CoupleProposeSelectWindow, ProposalBoard);

// Notifies of a waiting proposal.
class ProposedTipWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnCloseClick();
  void OnLookClick();
};
CLASS(ProposedTipWindow, UIWindow);

namespace {

enum Language { kHasProposed = 2435, kWords = 3065, kBlessings = 3072 };
// kPlain and kFine travel as the type of a request and its answer; kCourtingPanel is a parameter
// of MA_Show.
constexpr int kPlain = 0, kFine = 1, kCourtingPanel = 2;
constexpr const char* kWordsOf = "Mask/Background/Board/Input";
constexpr auto kNotice = ret_error_code::ERROR_COUPLE_MARRIAGEREPLY_ACCEPT;

}  // namespace

void CoupleProposeWindow::OnInit() {
  SCRIPTED(CoupleProposeWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketCoupleMarriageRes>({this, &CoupleProposeWindow::onCoupleMarriageRes});
}

void CoupleProposeWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleProposeWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _ringId = pars.Get<int>(0);
  auto words = GetChildComponent<InputField>(kWordsOf);
  // The same text serves as hint and as value: a player who types nothing still sends words, and
  // one who clears the field sees the hint.
  words->SetPlaceholder(Helper::GetLanguage(kWords));
  words->SetValue(Helper::GetLanguage(kWords));
  GetChildComponent<Label>("Mask/Background/OKTwo/LabelTip2")
      ->SetText(std::to_string(Helper::GetGlobalConfig("SENIOR_MARRIAGE_COST")));
  OnTap("Mask/Background/ButtonClose", {this, &CoupleProposeWindow::onCloseClick});
  OnTap("Mask/Background/OKOne", {this, &CoupleProposeWindow::onOKClick});
  OnTap("Mask/Background/OKTwo", {this, &CoupleProposeWindow::onOK2Click});
}

// Does nothing while the partner's proposal waits. A refusal reloads the record.
void CoupleProposeWindow::sendCoupleReq(int type) {
  SCRIPTED(CoupleProposeWindow, sendCoupleReq, type);
  auto couple = LoversTreeMgr::Ins().coupleInfo;
  const int self = RoleManager::Instance().UID();
  // appmarriagesn holds the proposer's id, and 0 counts as no proposal. With the player as 7 and
  // the partner as 9, 0 and 7 go on, so a proposer may ask again, while 9 returns before anything
  // is changed or sent.
  if (!couple || (couple->appmarriagesn && couple->appmarriagesn != self)) return;
  // couple shares the manager's record, so other readers of coupleInfo see this before the server
  // has answered; the list of rings picks its buttons by ringcode.
  couple->ringcode = _ringId;
  awaited.Ask<CS_PacketCoupleMarriageReq>([&](auto& request) {
    request.itemcode = _ringId;
    request.type = type;
    request.content = Helper::ValidateText(GetChildComponent<InputField>(kWordsOf)->Value(), false);
  });
  // Claims the proposal for the player in the local record. onOKClick reads this right after the
  // call to tell a request from an early return, so it can't wait for the answer.
  couple->appmarriagesn = self;
}

// The common way out, after a granted request, a successful answer or a partner's earlier
// proposal. It closes the form and the list of rings before it asks for the panel.
void CoupleProposeWindow::OpenCourtingPanel() {
  onCloseClick();
  UIManager::CloseWindow("CoupleChangeRingWindow", true);
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_Show, {kCourtingPanel});
}

void CoupleProposeWindow::onCloseClick() {
  SCRIPTED(CoupleProposeWindow, onCloseClick);
  UIManager::CloseWindow(Name(), true);
}

void CoupleProposeWindow::onOKClick() {
  SCRIPTED(CoupleProposeWindow, onOKClick);
  sendCoupleReq(kPlain);
  // The Ring tag refreshes the list of rings, which takes any change, but not the boards of a
  // proposal, which react only to ALL.
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange, {UITag::Ring});
  const auto couple = LoversTreeMgr::Ins().coupleInfo;
  // sendCoupleReq leaves the player's id here whenever it got as far as asking. With the player as
  // 7, a 7 keeps the form open for the answer, while a 9 means that it returned early.
  if (!couple || couple->appmarriagesn != RoleManager::Instance().UID())
    OpenCourtingPanel();  // the partner has proposed
}

void CoupleProposeWindow::onOK2Click() {
  SCRIPTED(CoupleProposeWindow, onOK2Click);
  sendCoupleReq(kFine);
}

void CoupleProposeWindow::onCoupleMarriageRes(const Bytes& ms) {
  SCRIPTED(CoupleProposeWindow, onCoupleMarriageRes, ms);
  auto answer = Message::Read<CS_PacketCoupleMarriageRes>(ms);
  // The NOTICE code does not settle the request, so the wait goes on; any other code, success or
  // error, ends it.
  if (answer->res != ret_error_code::ERROR_COUPLE_MARRIAGE_NOTICE) awaited.End();
  if (answer->res != ret_error_code{}) return;
  // The type comes from the answer, so a plain proposal skips the board, and the ring shown is the
  // one the server names.
  if (answer->type == kFine) UIManager::OpenWindow("CoupleProposeWaitingWindow", {answer->itemcode});
  OpenCourtingPanel();
}

// Base of both boards

void ProposalBoard::OnInit() {
  SCRIPTED(ProposalBoard, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketCoupleMarriageReplyRes>({this, &ProposalBoard::onCoupleMarriageReplyRes});
  Listen(MH_LoversTree, MA_CoupleChange, {this, &ProposalBoard::OnCoupleChange});
  name1Lab = GetChildComponent<Label>("Mask/Board/lab_name1");
  name2Lab = GetChildComponent<Label>("Mask/Board/lab_name2");
  countLab = GetChildComponent<Label>("Mask/Board/Item/lab_count");
  blessLab = GetChildComponent<Label>("Mask/Board/lab_bless");
  itemTex = GetChildComponent<Image>("Mask/Board/Item/tex_icon");
  diamondGO = GetChild("Mask/Board/Item/spr_diamond");
  goldGO = GetChild("Mask/Board/Item/spr_gold");
  OnTap("Mask/Background/ButtonClose", {this, &ProposalBoard::onCloseClick});
}

void ProposalBoard::OnCoupleChange(Args pars) {
  // A change sent without a tag counts as ALL. The Ring tag from onOKClick fails the first test,
  // so choosing a ring cannot close a board; with ALL, the board's own IsOver decides.
  if (pars.Get<UITag>(0, UITag::ALL) == UITag::ALL && IsOver()) onCloseClick();
}

void ProposalBoard::onCloseClick() {
  SCRIPTED(ProposalBoard, onCloseClick);
  // Taps, the timer, a separation and the server's answers close a board through here, so each of
  // them also reports the notice as answered.
  NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleMarriageRes);
  UIManager::CloseWindow(Name(), true);
}

void ProposalBoard::ShowOwnNames() {
  // The player's own name goes first on both sides, so the two partners see the names in opposite
  // order.
  name1Lab->SetText(RoleManager::Instance().SelfData()->Name);
  name2Lab->SetText(LoversTreeMgr::Ins().couplename());
}

// Needs a ring that has both an item and a shop entry, whether on sale or not.
void ProposalBoard::ShowRing(int ring) {
  _ringId = ring;
  auto item = ItemCell::ThingOf(ring);
  ItemPicture::Show(itemTex.get(), item);
  blessLab->SetText(item->Value ? Format(Helper::GetLanguage(kBlessings), item->Value) : "");
  const auto offer = ShopDataManager::Instance().GetItemByItemId(ring);
  // An entry that is not on sale shows neither price nor currency. One on sale for 520 with
  // CostType::Diamond shows 520 and the diamond; with any other type the gold sign appears
  // instead.
  countLab->SetText(offer->Sale ? std::to_string(offer->Cost) : "");
  diamondGO->SetActive(offer->Sale && offer->CostType == CostType::Diamond);
  goldGO->SetActive(offer->Sale && offer->CostType != CostType::Diamond);
}

// The proposer's board

void CoupleProposeWaitingWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleProposeWaitingWindow, OnOpen, pars);
  constexpr float kStays = 8;  // seconds, for others' proposals
  constexpr int kWithNames = 3;
  UIWindow::OnOpen(pars);
  failGO = GetChild("Mask/Fail");
  boardGO = GetChild("Mask/Board");
  bgGO = GetChild("Mask/Background");
  name1FailLab = GetChildComponent<Label>("Mask/Fail/lab_name1_fail");
  name2FailLab = GetChildComponent<Label>("Mask/Fail/lab_name2_fail");
  OnTap("Mask/Fail/ButtonClose2", {this, &CoupleProposeWaitingWindow::onCloseClick});
  auto name = [&](std::size_t i) { return pars[i].Is<std::string>() ? pars.Get<std::string>(i) : ""; };
  // The number of parameters tells the two uses apart. Three mean another couple's proposal, which
  // closes itself through cbClose; one means the player's own, which has no timer and waits for
  // the answer.
  if (pars.size() == kWithNames) {
    name1Lab->SetText(name(1));
    name2Lab->SetText(name(2));
    TimerManager::Instance().AddTimer(kStays, {this, &CoupleProposeWaitingWindow::cbClose});
  } else if (pars.size() == 1) {
    ShowOwnNames();
  }
  // Copied from the board's labels, so this has to follow the branch above. The panel for a
  // refusal then has its names before an answer comes.
  name1FailLab->SetText(name1Lab->Text());
  name2FailLab->SetText(name2Lab->Text());
  ShowRing(pars.Get<int>(0));
  TimerManager::Instance().AddFarmeTimer(1, {this, &CoupleProposeWaitingWindow::cbShowEff});
}

void CoupleProposeWaitingWindow::cbShowEff(Args pars) {
  SCRIPTED(CoupleProposeWaitingWindow, cbShowEff, pars);
  GetChildComponent<EffectTarget>("Mask/Background/Tex1")->ShowEffect(0);
}

void CoupleProposeWaitingWindow::cbClose(Args pars) {
  SCRIPTED(CoupleProposeWaitingWindow, cbClose, pars);
  onCloseClick();
}

void CoupleProposeWaitingWindow::onCoupleMarriageReplyRes(const Bytes& ms) {
  SCRIPTED(CoupleProposeWaitingWindow, onCoupleMarriageReplyRes, ms);
  auto answer = Message::Read<CS_PacketCoupleMarriageReplyRes>(ms);
  // Tested first, since the next line returns on error codes and would leave the board open. Only
  // a success with accept false gets past both lines; an accepted proposal changes nothing here.
  if (answer->res == kNotice) return onCloseClick();
  if (answer->res != ret_error_code{} || answer->accept) return;
  // Hiding Mask/Background hides its close button too, so ButtonClose2 on the panel takes over.
  bgGO->SetActive(false);
  boardGO->SetActive(false);
  failGO->SetActive(true);
  GetChildComponent<EffectTarget>("Mask/Fail/Tex2")->ShowEffect(0);
}

// The partner's board

void CoupleProposeSelectWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleProposeSelectWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  ShowOwnNames();
  ShowRing(pars.Get<int>(0));
  OnTap("Mask/Board/btn_ok", {this, &CoupleProposeSelectWindow::onYesClick});
  OnTap("Mask/Board/btn_no", {this, &CoupleProposeSelectWindow::onNoClick});
}

bool CoupleProposeSelectWindow::IsOver() {
  auto& couples = LoversTreeMgr::Ins();
  // The board lasts only while the partner is the recorded proposer. With the partner as 9, a 9
  // keeps it open; once the record holds 0 or the player's own id, the next change tagged ALL
  // closes it.
  return !couples.coupleInfo || couples.coupleInfo->appmarriagesn != couples.couplesn();
}

// Neither button closes the board. It waits for onCoupleMarriageReplyRes, so an answer that the
// server refuses leaves both buttons there for another try.
void CoupleProposeSelectWindow::onYesClick() {
  SCRIPTED(CoupleProposeSelectWindow, onYesClick);
  LoversTreeMgr::Ins().AnswerProposal(true);
}

void CoupleProposeSelectWindow::onNoClick() {
  SCRIPTED(CoupleProposeSelectWindow, onNoClick);
  LoversTreeMgr::Ins().AnswerProposal(false);
}

// LoversTreeMgr shows why an answer was refused.
void CoupleProposeSelectWindow::onCoupleMarriageReplyRes(const Bytes& ms) {
  SCRIPTED(CoupleProposeSelectWindow, onCoupleMarriageReplyRes, ms);
  // accept is not read: yes and no both end the board once the server has taken the answer.
  if (Message::Read<CS_PacketCoupleMarriageReplyRes>(ms)->res == ret_error_code{}) onCloseClick();
}

// Notice of a proposal

void ProposedTipWindow::OnOpen(Args pars) {
  SCRIPTED(ProposedTipWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  OnTap("Mask/ButtonClose", {this, &ProposedTipWindow::OnCloseClick});
  OnTap("Mask/ButtonLook", {this, &ProposedTipWindow::OnLookClick});
  GetChildComponent<Label>("Mask/LabelContent")
      ->SetText(LoversTreeMgr::ColorNickAndText(LoversTreeMgr::Ins().couplename(), kHasProposed));
}

void ProposedTipWindow::OnCloseClick() {
  SCRIPTED(ProposedTipWindow, OnCloseClick);
  NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleMarriageRes);
  UIManager::CloseWindow(Name(), true);
}

void ProposedTipWindow::OnLookClick() {
  SCRIPTED(ProposedTipWindow, OnLookClick);
  // Answers the notice and closes the window first; the request after it goes through the manager
  // and uses nothing of the window.
  OnCloseClick();
  LoversTreeMgr::Ins().FreeLookLoversReq();
}
