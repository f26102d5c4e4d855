#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"

// The choice between an edition's two kinds of account. Opens with [who hears of the sign-in, the switch of
// the start screen's button].
class yybLoginWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void onQQClick(Node* button);
  void onWXClick(Node* button);
  void show(bool s);  // both buttons
  void AddWait();     // they come back by themselves when nothing is heard
  void WaitShow(Args pars);
  void LoginFail();

  Ref<Node> qqlogin, wxlogin;
  MethodCallback3 logincallback;
  OnBoolChange effectop;
  float waittime = 10;

 private:
  void Choose(const std::string& kind);
};
