#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/player/role_data.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"

// A couple side by side, to be turned. Opened with [its record]; MH_RoleCamera, MA_CoupleChange brings
// another.
class CoupleBoardWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDrag(Value dir);
  void CoupleChange(Args pars);
  std::shared_ptr<RoleData> GetMaleRoleData();
  std::shared_ptr<RoleData> GetFeMaleRoleData();

  Held<Qm::CoupleInfo> m_Data;

 private:
  void Show(const char* place, std::shared_ptr<RoleData> data);
};
