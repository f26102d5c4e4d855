/*
 * Makes a new window's root panel ignore taps, then checks every 0.4 seconds whether the tapping
 * has stopped before it takes them again.
 */
#include "client/ui/boxes/unasked.hpp"

#include "client/core/timer_manager.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/second_taps.hpp"

namespace {

void TakeTapsSoon(const Ref<UIWindow>& window, const Ref<Panel>& panel) {
  constexpr float kMoment = 0.4f;  // seconds
  TimerManager::Instance().AddTimer(kMoment, [=](Args) {
    // The window may have closed or gone in the meantime, which ends the chain of timers.
    if (!panel || !window || !window->IsOpen()) return;
    panel->takesTaps = !SecondTaps::GoOn();
    if (!panel->takesTaps) TakeTapsSoon(window, panel);
  });
}

}  // namespace

void HoldFirstTaps(UIWindow& window) {
  const Ref<Panel> panel = window.Root->Get<Panel>().get();
  if (InterfaceCamera::CurrentTouch() || !panel) return;
  panel->takesTaps = false;
  TakeTapsSoon(&window, panel);
}
