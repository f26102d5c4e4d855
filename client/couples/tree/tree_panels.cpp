/*
 * Lets the panels of the tree switch, select the couple below it and show the player's letters
 * without knowing the window, through messages and the data in LoversTreeMgr.
 */
#include "client/couples/tree/tree_panels.hpp"

#include "client/couples/tree/couple_avatar.hpp"

void TreePanels::Show(Which panel) {
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_Show, {static_cast<int>(panel)});
}

void TreePanels::ShowOwnCouple() {
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  // Without couple data this passes 0, which clears the selection.
  CoupleAvatar::selectCoupleId(couple ? couple->coupleid : 0);
}

void TreePanels::ShowOwnCoupleOrBoard() {
  if (RoleManager::Instance().SelfData()->CoupleID)
    ShowOwnCouple();
  else
    Show(kBoard);
}

void TreePanels::ShowLetters(Label* count) {
  const auto letters = LoversTreeMgr::Ins().coufessInfo().size();
  Ref(count)->SetText(std::to_string(letters));
  // At 0 the whole node disappears, so no "0" is shown.
  count->node->SetActive(letters != 0);
}

void TreePanels::OpenLetters() {
  Qm::UIManager::OpenWindow("MyRecvLoveLetter", {LoversTreeMgr::Ins().coufessInfo()});
}
