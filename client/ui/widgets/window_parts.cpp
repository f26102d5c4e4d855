/*
 * Gives scene and template objects small behaviours: opening a named window on click, clearing out
 * assets in a passing scene, changing the end of a bar's foreground, and rebuilding a panel frame
 * by frame. They work alone and share no state.
 */
#include "client/ui/widgets/window_parts.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/timer_manager.hpp"
#include "client/core/work_lead_step.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(OpenWindowButton, LuaBehaviour);
FIELDS(OpenWindowButton, windowName);
CLASS(EmptyScene, LuaBehaviour);
CLASS(UIProgressBarEx, LuaBehaviour);
CLASS(PanelRangeAnim, LuaBehaviour);
FIELDS(PanelRangeAnim, _panel, _forceupdate);

void OpenWindowButton::OnClick() {
  SCRIPTED(OpenWindowButton, OnClick);
  Qm::UIManager::OpenWindow(NameOf(windowName));
}

void EmptyScene::Wake() {
  LuaBehaviour::Wake();
  LogInfo("Load EmptyScene");
  Ref<Node> self = node;
  // The node goes by timer instead of at once, so the rest of Wake still runs on a living object.
  TimerManager::Instance().AddTimer(1, TimerFinish([self](Args) { Destroy(self); }));
  Common::ResourceManager::UnloadUnusedAssets();
  ClientMsgDispatcher::Instance().Dispatch(MH_WorkLead, MA_WorkLead, {WorkLead::Step::Enter_EmptyScene});
}

void UIProgressBarEx::Start() {
  _progress = node->Get<ProgressBar>();
  if (!_progress) return;
  _progress->onChange.Add({this, &UIProgressBarEx::UpdateFrontground});
  _front = dynamic_cast<Sprite*>(_progress->Foreground().get());
  // The handler runs on later changes, so the starting value is shown here: 0.99 hides the right
  // border, 1 draws it sliced.
  UpdateFrontground();
}

void UIProgressBarEx::UpdateFrontground() {
  SCRIPTED(UIProgressBarEx, UpdateFrontground);
  if (_front) _front->SetRightBorder(_progress->Value() < 1 ? BorderMode::Invisible : BorderMode::Sliced);
}

void PanelRangeAnim::Start() {
  if (!_panel) _panel = node->Get<Panel>();
}

void PanelRangeAnim::Update() {
  if (!_forceupdate) return;
  _panel->SetDirty();
  _panel->Refresh();
}
