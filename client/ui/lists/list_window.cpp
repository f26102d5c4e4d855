/*
 * Gives a window a new set of list callbacks at each opening and marks the set destroyed at
 * closing; attaching a callback also starts the window's update.
 */
#include "client/ui/lists/list_window.hpp"

CLASS(ListWindow, UIWindow);
FIELDS(ListWindow, updateHelp);

void ListWindow::OnOpen(Args pars) {
  SCRIPTED(ListWindow, OnOpen, pars);
  updateHelp = std::make_shared<ChatInfo::UpdateHelp>();
  UIWindow::OnOpen(pars);
}

void ListWindow::OnClose() {
  SCRIPTED(ListWindow, OnClose);
  if (updateHelp) updateHelp->Destroy();
  UIWindow::OnClose();
}

bool ListWindow::OnUpdate(float seconds) {
  SCRIPTED(ListWindow, OnUpdate, seconds);
  const auto running = updateHelp;  // a list may reopen the window
  // If a callback reopened the window, `updateHelp` is another set by now. The result is then
  // false, since the new set still needs its updates.
  return !running || (running->OnUpdate(seconds) && running == updateHelp);
}

void ListWindow::AttachUpdate(MethodCallback2 callback) {
  SCRIPTED(ListWindow, AttachUpdate, callback);
  updateHelp->AttachUpdate(callback);
  StartUpdate();
}

void ListWindow::DettachUpdate(MethodCallback2 callback) {
  SCRIPTED(ListWindow, DettachUpdate, callback);
  updateHelp->DettachUpdate(callback);
}
