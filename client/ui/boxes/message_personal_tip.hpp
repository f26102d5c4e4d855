#pragma once
#include "client/ui/ui_window.hpp"

// One text and one button. Opened with [text].
class MessagePersonalTip : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

 private:
  void OnButton(Node*);
};
