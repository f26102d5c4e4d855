#pragma once
#include "client/ui/ui_window.hpp"
#include "engine/widgets/grid.hpp"

// The menu of the lobby and the waiting rooms: buttons for the game's main windows.
class HallMenuWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClickClose(Node* go);
  void OnOpenSys();
  void OnOpenShop();
  void OnOpenTask();
  void OnOpenSocial();
  void OnOpenBag();
  void OnOpenEmail();
  void OnOpenMine();
  void OnOpenPet();
  void OnOpenFriendShip();

 private:
  void Leave();
  Ref<Node> friendShipRedDot;
};
