/*
 * Runs the panel of the player's own couple: its buttons lead to the ring, letter, courting and
 * ranking views, and its input field edits the couple's motto. Couple changes arrive as
 * MA_CoupleChange events, whose tag decides between a full and a partial redraw. The panel's moves
 * steer the shared CoupleAvatar, which is cleared as the panel leaves and set again once it has
 * entered. shownWords ties showing, submitting and closing together: an edit is a field that
 * differs from it.
 */
#include "client/couples/tree/couple_info_window.hpp"

#include "client/couples/couple_edits.hpp"
#include "client/couples/tree/couple_avatar.hpp"
#include "client/couples/tree/tree_panels.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/widgets/follow.hpp"

CLASS(CoupleInfoWindow, MoveInterface);

using namespace Qm;
using enum COUPLE_STATUS;

namespace {
enum Language { kPropose = 2403, kAnswer = 2404, kWedding = 2405, kNoRing = 2408 };
constexpr const char* kNotice = "br/InputManifesto";
}  // namespace

CoupleInfoWindow::CoupleInfoWindow(Node* go, ChatInfo::ChatWindowUpdate* update) : MoveInterface(go, update) {
  OnTap("br/TextureRingIcon", {this, &CoupleInfoWindow::onRingClick});
  OnTap("br/ButtonReq", {this, &CoupleInfoWindow::onSendReqClick});
  OnTap("br/ButtonTip", {this, &CoupleInfoWindow::onTipClick});
  OnTap("br/ButtonLoveLetter", {this, &CoupleInfoWindow::onMyLetterClick});
  OnTap("br/ButtonSeparate", {this, &CoupleInfoWindow::onSingleDogClick});
  OnTap("br/ButtonToMyLoveTree", {this, &CoupleInfoWindow::GoRankWindowClick});
  OnTap("br/ButtonToMyLoveTree2", {this, &CoupleInfoWindow::GoRankWindowClick});
  auto notice = GetChildComponent<InputField>(kNotice);
  notice->SetChange({this, &CoupleInfoWindow::onStatementChange});
  notice->AddSubmit({this, &CoupleInfoWindow::onStatementSubmit});
  regionMsg();
}

void CoupleInfoWindow::regionMsg() {
  SCRIPTED(CoupleInfoWindow, regionMsg);
  Listen(MH_LoversTree, MA_CoupleChange, {this, &CoupleInfoWindow::onCoupleChange});
}

void CoupleInfoWindow::unRegionMsg() {
  SCRIPTED(CoupleInfoWindow, unRegionMsg);
  StopListening();
}

// Sends a motto that is still being edited. This comes before MoveInterface::Destroy, so that
// looking up the field doesn't depend on what the base class leaves of the node.
void CoupleInfoWindow::Destroy() {
  SCRIPTED(CoupleInfoWindow, Destroy);
  if (GetChildComponent<InputField>(kNotice)->Value() != shownWords) onStatementSubmit();
  MoveInterface::Destroy();
  unRegionMsg();
}

void CoupleInfoWindow::OnOpen() {
  SCRIPTED(CoupleInfoWindow, OnOpen);
  MoveInterface::OnOpen();
  OnRefresh();
}

void CoupleInfoWindow::OnClose() {
  SCRIPTED(CoupleInfoWindow, OnClose);
  MoveInterface::OnClose();
}

void CoupleInfoWindow::OnRefresh() {
  SCRIPTED(CoupleInfoWindow, OnRefresh);
  MoveInterface::OnRefresh();
  setUI();
}

// Has no native drawing: beyond the SCRIPTED hook the body is empty, so OnRefresh and the Modify
// tag rely on a script here.
void CoupleInfoWindow::setUI() { SCRIPTED(CoupleInfoWindow, setUI); }

void CoupleInfoWindow::beginMoveWork() {
  SCRIPTED(CoupleInfoWindow, beginMoveWork);
  MoveInterface::beginMoveWork();
  if (!_isenter) CoupleAvatar::selectCoupleId(0);
}

void CoupleInfoWindow::endMoveWork() {
  SCRIPTED(CoupleInfoWindow, endMoveWork);
  MoveInterface::endMoveWork();
  if (_isenter) TreePanels::ShowOwnCoupleOrBoard();
}

void CoupleInfoWindow::ShowStatement(std::string words) {
  SCRIPTED(CoupleInfoWindow, ShowStatement, words);
  Follow(*GetChildComponent<InputField>(kNotice), shownWords, CoupleEdits::Instance().LatestMotto(words));
}

void CoupleInfoWindow::setSendReqButtonTxt() {
  SCRIPTED(CoupleInfoWindow, setSendReqButtonTxt);
  auto& couples = LoversTreeMgr::Ins();
  auto& couple = couples.coupleInfo;
  // Propose is the fallback, also without a couple. The test for a nonzero appmarriagesn keeps 0,
  // meaning nobody has asked, from matching a couplesn() of 0. For lovers with couplesn() 20, an
  // appmarriagesn of 20 gives 2404, while 0 or the player's own UID 10 leaves 2403.
  int text = kPropose;
  if (couple && couple->couplestatus == COUPLE_STATUS_LOVER && couple->appmarriagesn &&
      couple->appmarriagesn == couples.couplesn())
    text = kAnswer;
  else if (couple && couple->couplestatus == COUPLE_STATUS_WEDDING)
    text = kWedding;
  GetChildComponent<Label>("br/ButtonReq/Label_fen")->SetText(Helper::GetLanguage(text));
}

void CoupleInfoWindow::setLetterNum() {
  SCRIPTED(CoupleInfoWindow, setLetterNum);
  TreePanels::ShowLetters(GetChildComponent<Label>("br/ButtonLoveLetter/LabelNum"));
}

void CoupleInfoWindow::onCoupleChange(Args pars) {
  SCRIPTED(CoupleInfoWindow, onCoupleChange, pars);
  // An event without a tag counts as ALL.
  switch (pars.Get<UITag>(0, UITag::ALL)) {
    case UITag::ALL:
      if (RoleManager::Instance().SelfData()->CoupleID) OnRefresh();
      break;
    case UITag::Confess:
      setLetterNum();
      break;
    case UITag::Modify:
      setUI();
      // During a move the avatar is left alone, as endMoveWork picks what to show once the panel
      // is in.
      if (!isbusy()) TreePanels::ShowOwnCouple();
      break;
    default:
      break;
  }
}

void CoupleInfoWindow::onRingClick() {
  SCRIPTED(CoupleInfoWindow, onRingClick);
  constexpr int kOnlyLooks = 1;
  UIManager::OpenWindow("CoupleChangeRingWindow", {kOnlyLooks});
}

// Checks closeness first, then the ring, then whether somebody has asked. A proposal is sent if
// appmarriagesn is 0 and the couple isn't at the wedding stage; otherwise the request is skipped
// and the courting panel opens straight away.
void CoupleInfoWindow::onSendReqClick() {
  SCRIPTED(CoupleInfoWindow, onSendReqClick);
  auto couple = LoversTreeMgr::Ins().coupleInfo;
  if (!couple || couple->closelevel < Helper::GetGlobalConfig("MARRIAGE_LVL"))
    return void(UIManager::OpenWindow("LoversTreeCloseLimitWindow"));
  if (couple->ringcode == 0) {
    TopUI::Instance().ShowTip(kNoRing);
    UIManager::OpenWindow("CoupleChangeRingWindow");
    return;
  }
  if (couple->couplestatus != COUPLE_STATUS_WEDDING && couple->appmarriagesn == 0) {
    AskedOnce::Ask<CS_PacketCoupleMarriageReq>([&](auto& request) { request.itemcode = couple->ringcode; });
    // Marking the player as the asker at once keeps a second click from asking again before the
    // record is updated.
    couple->appmarriagesn = RoleManager::Instance().UID();  // a refusal reloads the record
  }
  TreePanels::Show(TreePanels::kCourting);
}

void CoupleInfoWindow::onTipClick() {
  SCRIPTED(CoupleInfoWindow, onTipClick);
  UIManager::OpenWindow("LoversTreeCloseLimitWindow", {1});
}

void CoupleInfoWindow::onMyLetterClick() {
  SCRIPTED(CoupleInfoWindow, onMyLetterClick);
  TreePanels::OpenLetters();
}

void CoupleInfoWindow::onSingleDogClick(Node* go) { SCRIPTED(CoupleInfoWindow, onSingleDogClick, go); }

void CoupleInfoWindow::GoRankWindowClick() {
  SCRIPTED(CoupleInfoWindow, GoRankWindowClick);
  TreePanels::Show(TreePanels::kBoard);
}

void CoupleInfoWindow::onStatementChange() { SCRIPTED(CoupleInfoWindow, onStatementChange); }

void CoupleInfoWindow::onStatementSubmit() {
  SCRIPTED(CoupleInfoWindow, onStatementSubmit);
  const auto line = GetChildComponent<InputField>(kNotice);
  CoupleEdits::Instance().SendMotto(*line);
  // Makes the sent text the new baseline, so that Destroy doesn't send it a second time.
  shownWords = line->Value();
}
