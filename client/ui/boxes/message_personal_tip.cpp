/*
 * Shows one message in a window that goes away by its own button: opening fills the label, and a
 * tap closes the window by name.
 */
#include "client/ui/boxes/message_personal_tip.hpp"

#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(MessagePersonalTip, UIWindow);

void MessagePersonalTip::OnInit() {
  SCRIPTED(MessagePersonalTip, OnInit);
  OnTap("Button", {this, &MessagePersonalTip::OnButton});
}

void MessagePersonalTip::OnOpen(Args pars) {
  SCRIPTED(MessagePersonalTip, OnOpen, pars);
  // Without a string in first place, the label keeps the text it had.
  if (pars.size() && pars[0].Is<std::string>())
    GetChildComponent<Label>("LabelContent")->SetText(pars.Get<std::string>(0));
}

void MessagePersonalTip::OnClose() { SCRIPTED(MessagePersonalTip, OnClose); }

void MessagePersonalTip::OnButton(Node* button) {
  SCRIPTED(MessagePersonalTip, OnButton, button);
  Qm::UIManager::CloseWindow(Name(), true);
}
