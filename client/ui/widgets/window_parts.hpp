#pragma once
// Small components that templates and scenes carry.
#include "client/core/lua_behaviour.hpp"
#include "client/core/ui_names.hpp"
#include "engine/widgets/bars.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/sprite.hpp"

// Opens a window when its object is clicked.
class OpenWindowButton : public LuaBehaviour {
 public:
  UINames windowName = UINames::UnopenWindow;
  void OnClick() override;
};

// In the scene between two others: unloads unused assets, and reports that it was entered.
class EmptyScene : public LuaBehaviour {
 public:
  void Wake() override;
};

// Beside a progress bar: only a full bar shows the round right end of its foreground.
class UIProgressBarEx : public LuaBehaviour {
 public:
  void Start() override;

 private:
  void UpdateFrontground();
  Ref<ProgressBar> _progress;
  Ref<Sprite> _front;
};

// Rebuilds a panel in each frame while an animation changes its clip.
class PanelRangeAnim : public LuaBehaviour {
 public:
  Ref<Panel> _panel;  // by default the panel on the object
  bool _forceupdate = false;
  void Start() override;
  void Update() override;
};
