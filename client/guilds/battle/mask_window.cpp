/*
 * Opening the window starts a timer that closes it by name, and closing it removes that timer, so
 * a preparation that gets no answer cannot block the player for good.
 */
#include "client/core/timer_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/ui_window.hpp"

// Blocks input while a run is prepared, for a limited time.
class GuildBattleMaskWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override {
    SCRIPTED(GuildBattleMaskWindow, OnOpen, pars);
    constexpr float kLongest = 15;
    UIWindow::OnOpen(pars);
    // Opening it again grants the full 15 seconds anew; an earlier timer left running would close
    // it too soon.
    TimerManager::Instance().DelTimer({this, &GuildBattleMaskWindow::AutoClose});
    TimerManager::Instance().AddTimer(kLongest, {this, &GuildBattleMaskWindow::AutoClose});
  }
  void OnClose() override {
    SCRIPTED(GuildBattleMaskWindow, OnClose);
    TimerManager::Instance().DelTimer({this, &GuildBattleMaskWindow::AutoClose});
    UIWindow::OnClose();
  }
  void AutoClose(Args pars) {
    SCRIPTED(GuildBattleMaskWindow, AutoClose, pars);
    Qm::UIManager::CloseWindow(Name());
  }
};
CLASS(GuildBattleMaskWindow, UIWindow);
