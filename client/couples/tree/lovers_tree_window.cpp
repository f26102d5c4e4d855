/*
 * Runs the window around the tree: it keeps one panel at a time and replaces it when asked. OnInit
 * registers the listeners, which must be in place before OnOpen shows the first panel, because
 * Show only dispatches MA_Show and onSwitchPanel does the work. Panels are copies of hidden nodes
 * in the window, built anew at each switch, and the old one is held in `leaving` while both slide.
 * OnClose destroys the current panel and brings back the world that OnOpen hid.
 */
#include "client/couples/tree/lovers_tree_window.hpp"

#include "client/couples/tree/couple_avatar.hpp"
#include "client/couples/tree/couple_info_window.hpp"
#include "client/couples/tree/couple_rank_window.hpp"
#include "client/couples/tree/courting_window.hpp"
#include "client/ui/ask_while_open.hpp"
#include "engine/base/release_later.hpp"

CLASS(LoversTreeWindow, UIWindow);

using namespace Qm;
using namespace TreePanels;

namespace {

constexpr const char* kWeddings = "WeddingRoomListEnter";
// Indexed by TreePanels::Which, so the order must match kBoard, kCouple, kCourting.
constexpr const char* kPanels[] = {"rank", "couple", "love"};

std::string PanelPath(int panel) { return std::string("Container/BottomRight/Panel/") + kPanels[panel]; }

void HideWorld(bool hidden) { ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {hidden}); }

}  // namespace

void LoversTreeWindow::OnInit() {
  SCRIPTED(LoversTreeWindow, OnInit);
  UIWindow::OnInit();
  Listen(MH_LoversTree, MA_CoupleChange, {this, &LoversTreeWindow::onCoupleChange});
  Listen(MH_LoversTree, MA_Show, {this, &LoversTreeWindow::onSwitchPanel});
  // Paired with LeaveWindow in OnDestroy, so it spans the life of the window and not a single
  // opening.
  LoversTreeMgr::Ins().EnterWindow();
}

void LoversTreeWindow::OnDestroy() {
  SCRIPTED(LoversTreeWindow, OnDestroy);
  UIWindow::OnDestroy();
  LoversTreeMgr::Ins().LeaveWindow();
}

void LoversTreeWindow::OnOpen(Args pars) {
  SCRIPTED(LoversTreeWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  TopUI::Instance().Show({TopName::Riches});
  OnTap("Container/TopLeft/TitleArea/ButtonClose", {this, &LoversTreeWindow::OnCloseClick});
  _childs.push_back(std::make_unique<CoupleAvatar>(Root.get()));
  // These nodes serve as templates for MakePanel and stay hidden; only their copies are shown.
  for (int panel : {kBoard, kCouple, kCourting}) GetChild(PanelPath(panel))->SetActive(false);
  UIManager::OpenWindow(kWeddings);
  HideWorld(true);
  AskWhileOpen::EachDay(Root, {this, &LoversTreeWindow::SendCoupleReq});
  Show(FirstPanel(pars));
}

// Two or more parameters give a panel number in second place, the form that onSwitchPanel stores
// in `param`. A single one is a tag, and with none the couple's state decides. For example, {ALL,
// 2} opens the courting panel, but the board if the player is single.
TreePanels::Which LoversTreeWindow::FirstPanel(Args pars) {
  // A reopened window has its old parameters, but the couple may have separated.
  const bool isSingle = RoleManager::Instance().SelfData()->CoupleID == 0;
  if (pars.size() > 1) return isSingle ? kBoard : static_cast<TreePanels::Which>(pars.Get<int>(1));
  if (pars.size()) return pars.Get<UITag>(0) == UITag::Shou && !isSingle ? kCourting : kBoard;
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  // A held place on the board comes before the player's own couple.
  if (!couple || CoupleRankWindow::holdpos) return kBoard;
  const bool isMarried = couple->couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  // Without a ring the courting panel would stay blank, since its OnRefresh returns early, so such
  // couples get the couple panel.
  return !isMarried && couple->ringcode ? kCourting : kCouple;
}

void LoversTreeWindow::SendCoupleReq() {
  SCRIPTED(LoversTreeWindow, SendCoupleReq);
  auto& couples = LoversTreeMgr::Ins();
  couples.SendCoupleInfoReq();
  couples.SendCoupleConfessListReq();
  couples.SendWeddingRoomListReq();
}

std::shared_ptr<MoveInterface> LoversTreeWindow::MakePanel(int panel) {
  Node* root = PrefabManager::Instantiate(GetChild(PanelPath(panel)));
  auto* host = ChatUpdateHelper::GetInstance(Root.get());
  if (panel == kBoard) return std::make_shared<CoupleRankWindow>(root, host);
  if (panel == kCouple) return std::make_shared<CoupleInfoWindow>(root, host);
  return std::make_shared<CourtingWindow>(root, host);
}

void LoversTreeWindow::onSwitchPanel(Args pars) {
  SCRIPTED(LoversTreeWindow, onSwitchPanel, pars);
  const int next = pars.Get<int>(0, kBoard);
  // A request during a slide is dropped and not queued, so a panel that needs it must ask again in
  // endMoveWork.
  if (next < kBoard || next > kCourting || (_curwindow && _curwindow->isbusy())) return;
  // `current` starts at 0, which is also kBoard. The test for a missing panel is what lets the
  // board be built first.
  if (!_curwindow || next != current) {
    // There is room for one leaving panel, so the one from the previous switch is let go before
    // the next takes its place.
    ReleaseLater(leaving);
    leaving = std::exchange(_curwindow, MakePanel(next));
    const int before = std::exchange(current, next);
    param = {UITag::ALL, next};  // reopening returns to this panel
    if (leaving) {
      // Both panels get the same direction and so slide as a pair: from 0 to 2 both use Normal,
      // from 2 to 0 both use Reverse. The first panel has no partner and opens without a slide.
      for (auto* panel : {leaving.get(), _curwindow.get()})
        next > before ? panel->Normal() : panel->Reverse();
      leaving->Leave();
      _curwindow->Enter();
    }
    _curwindow->Open();
  }
  constexpr int kWeddingBoard = 1;
  // Stands outside the branch above, so it also works when the board is already open, and comes
  // last, so that a new board exists to receive it.
  if (next == kBoard && pars.size() > 1)
    ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_SetCurrent, {kWeddingBoard});
}

void LoversTreeWindow::onCoupleChange(Args pars) {
  SCRIPTED(LoversTreeWindow, onCoupleChange, pars);
  const auto tag = pars.Get<UITag>(0, UITag::ALL);
  if (tag == UITag::Shou) return Show(kCourting);
  // After a separation CoupleID is 0. The other two panels are about the player's own couple, so
  // only the board still makes sense.
  const bool hasParted = tag == UITag::ALL && RoleManager::Instance().SelfData()->CoupleID == 0;
  if (hasParted && _curwindow && current != kBoard) Show(kBoard);
}

void LoversTreeWindow::OnClose() {
  SCRIPTED(LoversTreeWindow, OnClose);
  UIWindow::OnClose();
  for (auto* beside : {"CoupleChangeRingWindow", "LoversTreeRank"}) UIManager::CloseWindow(beside, true);
  LoversTreeMgr::Ins().closeAvatar();
  // Destroy is called explicitly because that is where the children and panels detach from what
  // they listen to.
  for (auto& child : ReleaseLater(_childs)) child->Destroy();
  if (auto& panel = ReleaseLater(_curwindow)) panel->Destroy();
  ReleaseLater(leaving);
  UIManager::CloseWindow(kWeddings, true);
  HideWorld(false);
}

void LoversTreeWindow::OnCloseClick() {
  SCRIPTED(LoversTreeWindow, OnCloseClick);
  UIManager::OpenWindow("CommunityWindow");
  // OnClose does not do this, so a window closed in another way leaves the held place for
  // FirstPanel.
  CoupleRankWindow::ForgetPlace();
}
