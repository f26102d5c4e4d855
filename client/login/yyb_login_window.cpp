/*
 * Offers two sign-in buttons and hands the chosen kind, together with the caller's sign-in
 * callback, to a newly opened ReloginWindow. Both buttons hide after a tap and come back when the
 * timer of `waittime` runs out or LoginFail is called. The caller's `effectop` gets false on
 * opening and true on closing.
 */
#include "client/login/yyb_login_window.hpp"

#include "client/login/relogin_window.hpp"
#include "engine/device/settings.hpp"

CLASS(yybLoginWindow, UIWindow);
FIELDS(yybLoginWindow, qqlogin, wxlogin, logincallback, effectop, waittime);

void yybLoginWindow::OnOpen(Args pars) {
  SCRIPTED(yybLoginWindow, OnOpen, pars);
  logincallback = pars.Get<MethodCallback3>(0);
  effectop = pars.Get<OnBoolChange>(1);
  qqlogin = &*GetChild("mask/br/qqlogin");
  wxlogin = &*GetChild("mask/br/wxlogin");
  OnTap("mask/br/qqlogin", {this, &yybLoginWindow::onQQClick});
  OnTap("mask/br/wxlogin", {this, &yybLoginWindow::onWXClick});
  effectop(false);
}

void yybLoginWindow::OnClose() {
  SCRIPTED(yybLoginWindow, OnClose);
  // A wait still pending would otherwise call WaitShow after the window has closed.
  TimerManager::Instance().DelTimer({this, &yybLoginWindow::WaitShow});
  UIWindow::OnClose();
  effectop(true);
}

void yybLoginWindow::onQQClick(Node* button) {
  SCRIPTED(yybLoginWindow, onQQClick, button);
  Choose("qq");
}

void yybLoginWindow::onWXClick(Node* button) {
  SCRIPTED(yybLoginWindow, onWXClick, button);
  Choose("wx");
}

void yybLoginWindow::Choose(const std::string& kind) {
  Settings::SetText("yybLoginType1", kind);
  // After a timeout, the window of the previous choice may still be open. Closing it lets the new
  // `kind` arrive through a fresh opening.
  Qm::UIManager::CloseWindow("ReloginWindow");
  show(false);
  AddWait();
  Qm::UIManager::OpenWindow("ReloginWindow", {1, 0, "", "", logincallback, kind});
}

void yybLoginWindow::show(bool s) {
  SCRIPTED(yybLoginWindow, show, s);
  qqlogin->SetActive(s);
  wxlogin->SetActive(s);
}

void yybLoginWindow::AddWait() {
  SCRIPTED(yybLoginWindow, AddWait);
  // Keeps at most one wait pending, so a second choice gets the full time again.
  TimerManager::Instance().DelTimer({this, &yybLoginWindow::WaitShow});
  TimerManager::Instance().AddTimer(waittime, {this, &yybLoginWindow::WaitShow});
}

void yybLoginWindow::WaitShow(Args pars) {
  SCRIPTED(yybLoginWindow, WaitShow, pars);
  ReloginWindow::AllowTaps();
  show(true);
}

void yybLoginWindow::LoginFail() {
  SCRIPTED(yybLoginWindow, LoginFail);
  TimerManager::Instance().DelTimer({this, &yybLoginWindow::WaitShow});
  show(true);
}
