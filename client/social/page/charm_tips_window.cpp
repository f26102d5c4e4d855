// Explains how to gain charm.
#include "client/ui/ui_manager.hpp"

// Keeps no state and sets no text itself: opening wires the close button, and a tap on it closes
// the window by its name.
class CharmTipsWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onBtnCloseClicked(Node* go);
};

CLASS(CharmTipsWindow, UIWindow);

void CharmTipsWindow::OnOpen(Args pars) {
  SCRIPTED(CharmTipsWindow, OnOpen, pars);
  OnTap("Mask/Board/Background/btn_close", {this, &CharmTipsWindow::onBtnCloseClicked});
}

void CharmTipsWindow::onBtnCloseClicked(Node* go) {
  SCRIPTED(CharmTipsWindow, onBtnCloseClicked, go);
  Qm::UIManager::CloseWindow(Name());
}
