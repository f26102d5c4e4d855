/*
 * Shows the couples of m_CoupleList as rows and keeps at most one of them selected. OnOpen binds
 * the widgets, discards the rows of the last opening and calls UpdateUI if there are ids; an
 * answer with the list of blessings calls it again. UpdateUI fills the rows through FillRows and
 * hides the surplus, and OnSelectItem moves the selection.
 */
#include "client/couples/wedding/wedding_hall_window.hpp"

#include "client/protocol/messages/blessings.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(WeddingHallWindow, UIWindow);
FIELDS(WeddingHallWindow, m_Gird, m_ScrollView, m_ScrollBar, m_ItemPfb, m_ItemList, m_CoupleList,
       m_SelectItem, m_RolePos, m_MiniSize, m_HasGetAll);
MAY_BE_NONE(WeddingHallWindow, m_SelectItem);
MAY_BE_NONE(WeddingHallWindow, OnResponseFriendList, answer);

using namespace Qm;

void WeddingHallWindow::OnInit() {
  SCRIPTED(WeddingHallWindow, OnInit);
  Listen<CS_PacketBlessListRes>([this](const Bytes& answer) { OnResponseFriendList(answer); });
}

void WeddingHallWindow::OnOpen(Args pars) {
  SCRIPTED(WeddingHallWindow, OnOpen, pars);
  constexpr float kDepth = 5;
  m_Gird = GetChildComponent<Grid>("Right/Scroll View/Grid");
  m_ScrollView = GetChildComponent<ScrollView>("Right/Scroll View");
  m_ScrollBar = GetChildComponent<ScrollBar>("Right/Scroll Bar");
  m_ItemPfb = GetChild("Right/Scroll View/Grid/Item");
  // The template for the rows, hidden so that it doesn't appear as one itself.
  m_ItemPfb->SetActive(false);
  m_Gird->onReposition = {this, &WeddingHallWindow::OnReposFinish};
  m_ScrollView->onDragFinished.Set({this, &WeddingHallWindow::OnDragFinish});
  OnTap("Right/ButtonClose", {this, &WeddingHallWindow::OnClickClose});
  const auto eye = InterfaceCamera::For(&*Root)->GetCamera();
  // Keeps the marker's place as viewport coordinates with a fixed depth instead of its own.
  // UpdateUI hands m_RolePos to each row it makes, so this has to come first.
  const Vector3 place = eye->WorldToViewport(GetChild("Bottom/RolePos")->Position());
  m_RolePos = {place.x, place.y, kDepth};
  TopUI::Instance().HideAll();
  for (auto& item : m_ItemList) ::Destroy(item->m_Root.get());
  m_ItemList.clear();
  // Cleared along with the rows, so that no destroyed row stays selected and UpdateUI selects one
  // anew.
  m_SelectItem = nullptr;
  if (!m_CoupleList.empty()) UpdateUI();
}

void WeddingHallWindow::UpdateUI() {
  SCRIPTED(WeddingHallWindow, UpdateUI);
  auto make = [this](Node* row) {
    // Pads the number of rows so far to four digits, 12 giving "0012", so that names sorted as
    // text keep the order of creation.
    row->name = Format("{0:0000}", m_ItemList.size());
    return std::make_shared<CoupleItem>(row, m_RolePos);
  };
  auto fill = [this](CoupleItem& row, int couple, int i) {
    row.SetData(CoupleDataManager::Instance().GetData(static_cast<unsigned>(couple)),
                {this, &WeddingHallWindow::OnSelectItem});
    // Selects the first row filled when nothing is selected; a later refresh keeps the present
    // selection.
    if (!m_SelectItem) OnSelectItem(i);
  };
  FillRows(m_ItemPfb.get(), m_ItemList, m_CoupleList, fill, m_Gird->node, make);
  // Rows are kept for reuse when the list shrinks: with 8 rows and 5 couples, rows 5 to 7 are
  // hidden.
  for (std::size_t i = m_CoupleList.size(); i < m_ItemList.size(); ++i) m_ItemList[i]->Hide();
}

void WeddingHallWindow::OnResponseFriendList(Value answer) {
  SCRIPTED(WeddingHallWindow, OnResponseFriendList, answer);
  // The answer serves only as a signal; the rows are filled from m_CoupleList and
  // CoupleDataManager.
  UpdateUI();
}

void WeddingHallWindow::OnSelectItem(int index) {
  SCRIPTED(WeddingHallWindow, OnSelectItem, index);
  if (index < 0 || index >= std::ssize(m_ItemList)) return;
  // The old row has to be deselected before m_SelectItem moves on, as nothing else here remembers
  // which one it was.
  if (m_SelectItem) m_SelectItem->Select(false);
  m_SelectItem = m_ItemList[static_cast<std::size_t>(index)];
  UIManager::CloseWindow("CoupleBoardWindow", true);
  m_SelectItem->Select(true);
}

void WeddingHallWindow::OnClickClose() {
  SCRIPTED(WeddingHallWindow, OnClickClose);
  UIManager::ReturnOpenWindow();
}

void WeddingHallWindow::OnClose() {
  SCRIPTED(WeddingHallWindow, OnClose);
  UIManager::CloseWindow("CoupleBoardWindow", true);
}

void WeddingHallWindow::OnReposFinish() {
  SCRIPTED(WeddingHallWindow, OnReposFinish);
  m_MiniSize = m_ScrollBar->BarSize();
}
void WeddingHallWindow::OnDragFinish() { SCRIPTED(WeddingHallWindow, OnDragFinish); }
