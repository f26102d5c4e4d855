#include "client/ui/boxes/unasked.hpp"

#include "client/core/timer_manager.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"

void HoldFirstTaps(UIWindow& window) {
  constexpr float kMoment = 0.4f;  // seconds
  const Ref<Panel> panel = window.Root->Get<Panel>().get();
  if (InterfaceCamera::CurrentTouch() || !panel) return;
  panel->takesTaps = false;
  TimerManager::Instance().AddTimer(kMoment, [panel, window = Ref<UIWindow>(&window)](Args) {
    if (panel && window && window->IsOpen()) panel->takesTaps = true;
  });
}
