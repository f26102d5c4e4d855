#pragma once
#include "client/model/player/role_data.hpp"
#include "client/ui/child_window.hpp"

// The first tab of the personal page: the player's details. Drawn in Lua
// (content/scripts/social/details.lua).
class PersonalDetail : public ChildWindow {
 public:
  using ChildWindow::ChildWindow;

  static constexpr int kCoupleTab = 4;
  static inline int curSelectType = 0;  // the tab that opens for the next player

  void ShowInfo(std::shared_ptr<RoleData> data);
  void HideInfo();
  void OnSelectToggle();
  void OnOpen() override;
  void OnClose() override;
  void Destroy() override;
};
