#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/player/role_data.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"

// Shows a couple that can be turned. Opened with its record, or that of the wedding hall; a number sets the
// board's place. MH_RoleCamera sets another couple, or a throne to try.
class CoupleBoardWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDrag(Value dir);
  void CoupleChange(Args pars);
  void ShowBaozuo(Args pars);  // [throne, clip of sitting on it]
  void ShowBabies();           // at most two
  void ClearBabies();
  void onCoupleInfoRes(const Bytes& ms);
  Held<RoleData> GetMaleRoleData();
  Held<RoleData> GetFeMaleRoleData();

  Held<Qm::CoupleInfo> m_Data;
  Ref<Role> m_Male, m_Female;
  std::vector<Ref<Component>> m_Babies;
  int bottomCenter = 0;  // 1: further down and back

 private:
  void ShowBothAvatars();
  void Play(const std::string& clip, float fade);
  int asked = 0;      // awaited couple's id
  int babyCalls = 0;  // ignores babies of earlier calls
};
