/*
 * Shows an avatar through a viewport, and lays a transparent drag window over it that supplies
 * what the viewport lacks: a camera and two corner nodes. RoleBoardWindow hands its viewport and a
 * callback to the drag window it opens; drags come back through the callback and turn the avatar.
 * The layout picks the drag window at opening and again at closing, so it must not change in
 * between. In layout 1, a timer callback that renews itself also plays idle clips.
 */
#include "client/world/windows/role_board_window.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/turning.hpp"
#include "engine/base/random.hpp"

CLASS(RoleBoardWindow, UIWindow);
METHODS(RoleBoardWindow, Follow);
CLASS(DragRoleBoardBase, UIWindow);
CLASS(DragRoleBoardWindow, DragRoleBoardBase);
CLASS(DragRoleBoard2Window, DragRoleBoardBase);
CLASS(DragRoleBoard3Window, DragRoleBoardBase);

void RoleBoardWindow::OnOpen(Args pars) {
  SCRIPTED(RoleBoardWindow, OnOpen, pars);
  data = RoleManager::Instance().SelfData();
  fly = true;
  layout = Normal;
  // Tells the arguments apart by type, so the flag can come first or second. A number counts as
  // the layout only after the first place: [record, 2] gives layout 2 and leaves fly true. What
  // isn't given keeps the defaults set above, not the values of the last opening.
  for (std::size_t i = 0; i < pars.size(); ++i) {
    if (pars[i].Is<std::shared_ptr<RoleData>>())
      data = pars.Get<std::shared_ptr<RoleData>>(i);
    else if (pars[i].Is<bool>())
      fly = pars.Get<bool>(i);
    else if (i > 0 && !pars[i].IsNone())
      layout = pars.Get<int>(i);
  }
  role = GetChild("Role")->GetOrAdd<Role>();
  auto viewport = GetParentComponent<Viewport>();
  RoleManager::Instance().SetExtra(role.get());
  Dress();
  role->ShowName(true, true);
  // Begin reads these by position: the callback at 0, the viewport at 1. The layout added below
  // lands at 2, where DragRoleBoardWindow picks the lower corner by it.
  Args drag{MethodCallback2(this, &RoleBoardWindow::OnDrag), viewport};
  if (layout == Dressing) {
    Qm::UIManager::OpenWindow("DragRoleBoard2Window", drag);
    return;
  }
  drag.Add(layout);
  Qm::UIManager::OpenWindow("DragRoleBoardWindow", drag);
  if (layout == BottomCenter) {
    Root->SetLocalPosition({0, 0.07f, -0.3f});
    TimerManager::Instance().AddTimer(3, {this, &RoleBoardWindow::cbDaiji});
  }
}

void RoleBoardWindow::Dress() {
  auto looks = RoleData::CreateFormData(data);
  if (looks) looks->BabyInfo = nullptr;  // the frame would cut off the baby
  role->SetData(looks, false, true);
}

void RoleBoardWindow::Follow(std::shared_ptr<RoleData> player) {
  // Other players' records are ignored, and so are calls before the first opening, when there is
  // no avatar or record yet.
  if (!role || !data || data->ID != player->ID) return;
  data = player;
  Dress();
}

void RoleBoardWindow::cbDaiji(Args pars) {
  SCRIPTED(RoleBoardWindow, cbDaiji, pars);
  static const char* const clips[] = {"daiji002", "daiji003", "daiji004"};
  // Returning here adds no new timer, which ends the loop once the nodes are gone.
  if (!Root || !role) return;
  role->PlayAnimation(clips[Random(0, 3)], 0.2f, 0, 1, false);
  // Keeps a single loop, however often the window was opened.
  TimerManager::Instance().DelTimer({this, &RoleBoardWindow::cbDaiji});
  TimerManager::Instance().AddTimer(10, {this, &RoleBoardWindow::cbDaiji});
}

void RoleBoardWindow::OnClose() {
  SCRIPTED(RoleBoardWindow, OnClose);
  // Undoes the shift of layout 1, or the next opening in another layout would start out of place.
  Root->SetLocalPosition({0, 0, 0});
  Qm::UIManager::CloseWindow(layout == Dressing ? "DragRoleBoard2Window" : "DragRoleBoardWindow", true);
}

void RoleBoardWindow::OnDrag(Value dir) {
  SCRIPTED(RoleBoardWindow, OnDrag, dir);
  RotateByDrag(*role->node, dir.To<Vector2>());
}

void RoleBoardWindow::SetLadderIdleAnim() {
  SCRIPTED(RoleBoardWindow, SetLadderIdleAnim);
  role->ChangeBaozuo(0);
}

// Drag windows

void DragRoleBoardBase::Begin(const Args& pars, const char* corner) {
  // With anything but a callback in first place, onDrag stays empty and OnDarg ignores the drags.
  onDrag = pars[0].Is<MethodCallback2>() ? pars.Get<MethodCallback2>(0) : nullptr;
  auto* viewport = pars.Get<Viewport*>(1, nullptr);
  dragPanel = GetChild("Mask/DragPanel");
  topLeft = GetChild("Mask/TopLeftPos");
  bottomRight = GetChild(corner);
  Listener::Get(dragPanel.get())->onDrag.Set({this, &DragRoleBoardBase::OnDarg});
  // The viewport gets the corner nodes themselves, along with the camera that sees them, since
  // they belong to this window and not to the board.
  if (viewport) {
    viewport->sourceCamera = GetParentComponent<Camera>();
    viewport->topLeft = topLeft;
    viewport->bottomRight = bottomRight;
  }
}

namespace {
void CenterBetween(Node& panel, const Node& left, const Node& right) {
  // Local positions can be compared because all three nodes are children of Mask. Corners at x
  // -300 and 100 put the panel at -100; its height stays.
  panel.SetLocalPosition(
      {(left.LocalPosition().x + right.LocalPosition().x) / 2, panel.LocalPosition().y, 0});
}
}  // namespace

void DragRoleBoardBase::OnDarg(Node* go, Vector2 dir) {
  SCRIPTED(DragRoleBoardBase, OnDarg, go, dir);
  if (onDrag) onDrag(dir);
}

void DragRoleBoardWindow::OnOpen(Args pars) {
  SCRIPTED(DragRoleBoardWindow, OnOpen, pars);
  Begin(pars, pars.Get<int>(2, 0) != 0 ? "Mask/BottomRightPos2" : "Mask/BottomRightPos");
  CenterBetween(*dragPanel, *topLeft, *bottomRight);
  lotteryStand = FindChild("Mask/DragPanel/lotteryTaiZi");
  Listen(MH_ShowLotteryTaiZi, MA_ShowLotteryTaiZi, {this, &DragRoleBoardWindow::OnShowLotteryTaiZi});
}
void DragRoleBoardWindow::OnClose() {
  SCRIPTED(DragRoleBoardWindow, OnClose);
  StopListening();
  UIWindow::OnClose();
}
void DragRoleBoardWindow::OnShowLotteryTaiZi(Args pars) {
  SCRIPTED(DragRoleBoardWindow, OnShowLotteryTaiZi, pars);
  // The stand is optional in the window's layout, so the message may find none.
  if (!lotteryStand) return;
  lotteryStand->SetActive(pars.Get<bool>(0));
  auto self = RoleManager::Instance().SelfData();
  if (self && self->Gender == Gender::Boy) lotteryStand->SetLocalPosition({-20, 180, 0});
}

void DragRoleBoard2Window::OnOpen(Args pars) {
  SCRIPTED(DragRoleBoard2Window, OnOpen, pars);
  Begin(pars, "Mask/BottomRightPos");
  CenterBetween(*dragPanel, *topLeft, *bottomRight);
}

void DragRoleBoard3Window::OnOpen(Args pars) {
  SCRIPTED(DragRoleBoard3Window, OnOpen, pars);
  Begin(pars, "Mask/BottomRightPos");
  Vector3 middle = pars.Get<Node*>(2)->Position();
  // The world position comes first, to bring the node's place into the corners' own coordinates;
  // the offsets are then added in local units. For a node at local x 100, the corners land at -130
  // and 330, and CenterBetween puts the panel back at 100. It has to run last, as it reads the
  // moved corners.
  for (auto& [corner, way] :
       {std::pair(topLeft, Vector3(-230, 360, 0)), std::pair(bottomRight, Vector3(230, -110, 0))}) {
    corner->SetPosition(middle);
    corner->SetLocalPosition(corner->LocalPosition() + way);
  }
  CenterBetween(*dragPanel, *topLeft, *bottomRight);
}
