#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/player/role_data.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"

// Shows a couple that can be turned. Opened with its CoupleInfo, or the wedding hall's CoupleData; a number
// sets the board's place. Events of MH_RoleCamera change the couple, or try a throne.
class CoupleBoardWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDrag(Value dir);
  void CoupleChange(Args pars);
  void ShowBaozuo(Args pars);  // [throne, clip for sitting on it]
  void ShowBabies();           // at most two
  void ClearBabies();
  void onCoupleInfoRes(const Bytes& ms);
  Held<RoleData> GetMaleRoleData();
  Held<RoleData> GetFeMaleRoleData();

  Held<Qm::CoupleInfo> m_Data;
  Ref<Role> m_Male, m_Female;
  std::vector<Ref<Component>> m_Babies;
  int bottomCenter = 0;  // 1: a little higher and nearer

 private:
  void ShowBothAvatars();
  void Play(const std::string& clip, float fade);
  int asked = 0;      // awaited couple's id
  int babyCalls = 0;  // number of the last ShowBabies: earlier calls end
};
