#pragma once
#include "client/ui/ui_window.hpp"

// Tells what an item is. Opened with [name, description, whether it can be used, what using it does].
class ItemTipCenter : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClickOk();
  void OnClickUse();
  void OnClickCancel();

 private:
  MethodCallback1 use;
};
