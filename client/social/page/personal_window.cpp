/*
 * Opens a player's page with its two companion windows and closes them along with it. OnOpen
 * settles whose data is shown, announces that player to the menu, opens the companions and hides
 * the main camera; OnClose closes the companions and brings the camera back.
 */
#include "client/social/page/personal_window.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/social/page/social_system_menu.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(PersonalWindow, UIWindow);
FIELDS(PersonalWindow, m_Data);
CLASS(PersonalInformation, LuaBehaviour);
FIELDS(PersonalInformation, returnButton);

using Qm::UIManager;

void PersonalWindow::OnInit() { SCRIPTED(PersonalWindow, OnInit); }
void PersonalWindow::OnDestroy() { SCRIPTED(PersonalWindow, OnDestroy); }

void PersonalWindow::OnOpen(Args pars) {
  SCRIPTED(PersonalWindow, OnOpen, pars);
  auto& events = ClientMsgDispatcher::Instance();
  const auto self = RoleManager::Instance().SelfData();
  // The lines below read m_Data without a test, so either an argument or the player's own data has
  // to exist.
  m_Data = pars.Get(0, self);
  if (self && m_Data->ID == self->ID) m_Data = self;  // not a copy, so that changes apply everywhere
  // The values keep the order that SocialSystemMenu::onUser takes: mask, player, name, couple.
  events.Dispatch(
      MH_SOCIAL, MA_UserMenu,
      {SocialSystemMenu::personType, m_Data->ID, m_Data->Name, static_cast<int>(m_Data->CoupleID)});
  UIManager::OpenWindow("RoleBoardWindow", {m_Data});
  UIManager::OpenWindow("SocialSystemMenu");
  if (const auto menu = UIManager::GetWindow<SocialSystemMenu>())
    menu->ShowInfo(m_Data->PersonalBoardID, m_Data, false);
  TopUI::Instance().HideAll();
  TopUI::Instance().Show({TopName::Riches});
  OnTap("Mask/TopLeft/Return", {this, &PersonalWindow::OnReturn});
  // OnClose sends the same message with false; the two have to stay paired, or the camera would
  // remain hidden after the page is gone.
  events.Dispatch(MH_MainCamera, MA_Hide, {true});
}

void PersonalWindow::OnClose() {
  SCRIPTED(PersonalWindow, OnClose);
  UIManager::CloseWindow("SocialSystemMenu");
  UIManager::CloseWindow("RoleBoardWindow");
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
  Common::ResourceManager::UnloadUnusedAssets();
}

void PersonalWindow::OnReturn(Node* go) {
  SCRIPTED(PersonalWindow, OnReturn, go);
  UIManager::ReturnOpenWindow();
}

void PersonalInformation::Wake() {
  SCRIPTED(PersonalInformation, Wake);
  // The button is optional: without it there is nothing to connect.
  if (returnButton) returnButton->onClick.Add({this, &PersonalInformation::OnReturn});
}

void PersonalInformation::OnReturn() { SCRIPTED(PersonalInformation, OnReturn); }
