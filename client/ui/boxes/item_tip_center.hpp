#pragma once
#include "client/ui/ui_window.hpp"

// Describes an item. Opened with [name, description, whether it can be used, callback for Use].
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
