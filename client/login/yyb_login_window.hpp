#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"

// Chooses between one edition's two account kinds. Opened with [sign-in callback, callback that shows or
// hides the start button].
class yybLoginWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void onQQClick(Node* button);
  void onWXClick(Node* button);
  void show(bool s);  // shows or hides both buttons
  void AddWait();     // shows the buttons again after a timeout
  void WaitShow(Args pars);
  void LoginFail();

  Ref<Node> qqlogin, wxlogin;
  MethodCallback3 logincallback;
  OnBoolChange effectop;
  float waittime = 10;

 private:
  void Choose(const std::string& kind);
};
