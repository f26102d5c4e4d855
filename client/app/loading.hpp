#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"
#include "engine/widgets/widgets.hpp"

// The screen that covers a change of scene: a picture, a tip and a bar.
class Loading : public LuaBehaviour, public Ears {
 public:
  Ref<Image> picture;
  Ref<Label> tip;
  Ref<ProgressBar> bar;
  Ref<Button> back;  // shown during downloads

  void Wake() override;
  void Show(Args pars);  // [background id]: Lua chooses picture and tip
  void Hide(Args pars);
  void Refresh(Args pars);  // [0 to 1, whether `back` is shown]
};
