#pragma once
#include "client/couples/tree/tree_panels.hpp"
#include "client/ui/ui_window.hpp"
#include "client/ui/widgets/moving_panels.hpp"

// The lovers' tree: a couple stands below it, and one of three panels beside it. Opened with nothing, or with
// UITag.Shou to answer a proposal.
class LoversTreeWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void SendCoupleReq();
  void OnCloseClick();
  void onCoupleChange(Args pars);
  void onSwitchPanel(Args pars);  // [panel number]; a second value shows the weddings

 private:
  TreePanels::Which FirstPanel(Args pars);
  std::shared_ptr<MoveInterface> MakePanel(int panel);

  std::vector<std::unique_ptr<ChildWindow>> _childs;
  Held<MoveInterface> _curwindow, leaving;
  int current = 0;  // number of `_curwindow`
};
