/*
 * Connects the menu's buttons to the windows they open and refreshes its red dots on opening.
 * OnOpen binds the grid buttons to handlers; a handler first closes the menu through Leave, then
 * opens its target by name. Some do more: the pet button asks GuideManager for permission, and the
 * friendship button clears its red dot.
 */
#include "client/world/windows/hall_menu_window.hpp"

#include "client/core/ui_names.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/interface.hpp"

CLASS(HallMenuWindow, UIWindow);

namespace {
void OpenNamedWindow(UINames window, Args pars = {}) { Qm::UIManager::OpenWindow(NameOf(window), pars); }
}  // namespace

void HallMenuWindow::OnOpen(Args pars) {
  SCRIPTED(HallMenuWindow, OnOpen, pars);
  OnTap("Container", {this, &HallMenuWindow::OnClickClose});
  const std::pair<const char*, void (HallMenuWindow::*)()> buttons[] = {
      {"BtnSys", &HallMenuWindow::OnOpenSys},
      {"BtnShop", &HallMenuWindow::OnOpenShop},
      {"BtnTask", &HallMenuWindow::OnOpenTask},
      {"BtnSocial", &HallMenuWindow::OnOpenSocial},
      {"BtnBag", &HallMenuWindow::OnOpenBag},
      {"BtnEmail", &HallMenuWindow::OnOpenEmail},
      {"BtnMine", &HallMenuWindow::OnOpenMine},
      {"BtnPet", &HallMenuWindow::OnOpenPet},
      {"BtnFriendShip", &HallMenuWindow::OnOpenFriendShip}};
  // The names in the table have to match the nodes under Container/Grid, as the path is put
  // together from them.
  for (auto& [name, open] : buttons) OnTap(std::string("Container/Grid/") + name, {this, open});
  // The bag button is hidden while the player is in a room, and the grid is laid out afterwards so
  // that no gap stays in its place.
  GetChild("Container/Grid/BtnBag")->SetActive(!Room::CurrentRoom());
  GetChildComponent<Grid>("Container/Grid")->Reposition();

  auto& dots = RedDotManager::Instance();
  friendShipRedDot = GetChild("Container/Grid/BtnFriendShip/RedDot");
  friendShipRedDot->SetActive(dots.IsRedDot(Qm::REDPOINT::REDPOINT_FRIENDPOINT));
  GetChild("Container/Grid/BtnTask/RedDot")->SetActive(dots.HasTaskReward());
}

void HallMenuWindow::Leave() { Qm::UIManager::CloseWindow(Name(), true); }

void HallMenuWindow::OnClickClose(Node* go) {
  SCRIPTED(HallMenuWindow, OnClickClose, go);
  Leave();
}
void HallMenuWindow::OnOpenSys() {
  SCRIPTED(HallMenuWindow, OnOpenSys);
  Leave();
  OpenNamedWindow(UINames::SysSet);
}
void HallMenuWindow::OnOpenShop() {
  SCRIPTED(HallMenuWindow, OnOpenShop);
  Leave();
  OpenNamedWindow(UINames::ShopWindow, {1});
}
void HallMenuWindow::OnOpenTask() {
  SCRIPTED(HallMenuWindow, OnOpenTask);
  Leave();
  OpenNamedWindow(UINames::TaskWindow);
}
void HallMenuWindow::OnOpenSocial() {
  SCRIPTED(HallMenuWindow, OnOpenSocial);
  Leave();
  OpenNamedWindow(UINames::SocialSystemWindow);
}
void HallMenuWindow::OnOpenBag() {
  SCRIPTED(HallMenuWindow, OnOpenBag);
  Leave();
  OpenNamedWindow(UINames::BagWindow);
}
void HallMenuWindow::OnOpenEmail() {
  SCRIPTED(HallMenuWindow, OnOpenEmail);
  Leave();
  OpenNamedWindow(UINames::Email);
}
void HallMenuWindow::OnOpenMine() {
  SCRIPTED(HallMenuWindow, OnOpenMine);
  Leave();
  OpenNamedWindow(UINames::PersonalWindow);
}
void HallMenuWindow::OnOpenFriendShip() {
  SCRIPTED(HallMenuWindow, OnOpenFriendShip);
  Leave();
  OpenNamedWindow(UINames::FriendShipWindow);
  // Leave has already closed the window, so the node is tested before use. HideRedDot changes the
  // shared state that OnOpen reads, which keeps the dot off the next time the menu opens.
  if (friendShipRedDot) friendShipRedDot->SetActive(false);
  RedDotManager::Instance().HideRedDot(Qm::REDPOINT::REDPOINT_FRIENDPOINT);
}
void HallMenuWindow::OnOpenPet() {
  SCRIPTED(HallMenuWindow, OnOpenPet);
  Leave();
  std::string tip;
  // The menu is closed even when the guide refuses; the player then sees the text in `tip` instead
  // of the window.
  if (GuideManager::Instance().CheckCanOpenWindow(NameOf(UINames::PetWindow), tip))
    OpenNamedWindow(UINames::PetWindow);
  else
    TopUI::Instance().ShowTip(tip, 0.5f);
}
