#pragma once
#include "client/protocol/records/rooms.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class PresentChoosePlayerWindowPlayerInfo : public ChildWindow {
 public:
  explicit PresentChoosePlayerWindowPlayerInfo(Node* root);
  void SetData(std::shared_ptr<Qm::PacketSlotUserInfo> data);
  void onClick();

  Held<Qm::PacketSlotUserInfo> Data;
};

// Chooses the receiver of a present or an interaction. Opened with [source, send at once, count], or fewer.
// Source 1 lists all others in the room, any other only players with visible avatars.
class PresentChoosePlayerWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void setPlayers();
  void setTargetPlayer(Args pars);
  void onBtnCloseClicked();

  int sourceType = 1, num = 1;
  bool isSend = false;

 private:
  std::vector<std::unique_ptr<PresentChoosePlayerWindowPlayerInfo>> itemList;
};
