#pragma once
#include "client/model/player/role_data.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "engine/base/held.hpp"

// Shows an avatar in a part of the screen. A transparent window above defines that part, and takes the drags
// that turn the avatar. Opened with [record], [fly], [record, fly], [record, layout] or all three; layouts
// are 0, 1 (at the bottom centre, with idle clips) and 2 (beside the dressing window).
class RoleBoardWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void Follow(std::shared_ptr<RoleData> player);  // updates the shown clothes
  void OnDrag(Value dir);
  void SetLadderIdleAnim();
  void cbDaiji(Args pars);

 private:
  void Dress();
  enum Layout { Normal, BottomCenter, Dressing };
  Ref<Role> role;
  Held<RoleData> data;
  bool fly = true;
  int layout = Normal;
};

// The transparent window that takes the drags. Opened with [callback for a drag, viewport, ...].
class DragRoleBoardBase : public UIWindow {
 public:
  void OnDarg(Node* go, Vector2 dir);

 protected:
  void Begin(const Args& pars, const char* bottomRight);
  MethodCallback2 onDrag;
  Ref<Node> dragPanel, topLeft, bottomRight;
};

class DragRoleBoardWindow : public DragRoleBoardBase {  // opened with [..., layout]
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnShowLotteryTaiZi(Args pars);

 private:
  Ref<Node> lotteryStand;
};
class DragRoleBoard2Window : public DragRoleBoardBase {
 public:
  void OnOpen(Args pars) override;
};
class DragRoleBoard3Window : public DragRoleBoardBase {  // opened with [..., node that the part surrounds]
 public:
  void OnOpen(Args pars) override;
};
