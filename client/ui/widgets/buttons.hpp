#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/sprite.hpp"
#include "engine/widgets/toggle.hpp"

// The game's button: every <Button> of a template is one.
class UIButton : public Button {
 public:
  bool scaleOnClick = false;                // grows for a moment after each click
  void SetLook(const std::string& sprite);  // such as "button_sun"; pressed: "button_sun_pressed"

  void OnClick() override;
  void OnDisable() override;

 private:
  Routine Pop();
  std::optional<Vector3> rest;  // scale before the pop; none when at rest
};

// A switch: a thumb slides along a track over a growing bar. Needs a sprite with a toggle, which calls
// "onClick", and the children "Thumb", "Bar", "Titleleft" (shown when on) and "Titleright".
class SliderButton : public LuaBehaviour {
 public:
  bool issel = true;
  void SetIssel(bool on);  // without calling back
  void SetClickBack(OnBoolChange callback) { clicked = std::move(callback); }
  void onClick();

  void Start() override;
  void Update() override;

 private:
  void FitToTrack();  // fits the parts to the track's width
  void Show();
  Ref<Toggle> toggle;
  Ref<Sprite> track, bar;
  Ref<Node> thumb;
  Ref<Label> left, right;
  int shortBar = 27, longBar = 236;
  bool started = false, sliding = false, quiet = false;
  double begun = 0;  // game time when the slide began
  float progress = 1;
  OnBoolChange clicked;
};

// Shows one of two nodes; a tap switches.
class ShiftButton : public LuaBehaviour {
 public:
  Ref<Node> mode1, mode2;
  CallbackList<bool> onStateChanged;  // true: the first node is shown
  void SelectMode(bool first);
  void SetMode(bool first);  // raises no event
  void AddStateChanged(OnBoolChange handler) { onStateChanged.Add(std::move(handler)); }
  void RemoveStateChanged(OnBoolChange handler) { onStateChanged.Remove(handler); }

  void Wake() override;
  void OnClick() override;
};

// Colours a toggle's label by the toggle's state.
class UIToggleLabelColor : public LuaBehaviour {
 public:
  Color m_SelectColor, m_UnselectColor{0.5f, 0.5f, 0.5f, 1};
  bool m_ApplyGradient = false;
  Color m_SelectGradientTop, m_SelectGradientBottom{0.7f, 0.7f, 0.7f, 1};
  Color m_UnselectGradientTop{0.5f, 0.5f, 0.5f, 1}, m_UnselectGradientBottom{0.35f, 0.35f, 0.35f, 1};
  bool m_OverWriteEffectColor = false;
  Color m_SelectEffectColor{0, 0, 0, 1}, m_UnselectEffectColor{0, 0, 0, 1};

  void Start() override;

 private:
  void Show();
  Ref<Toggle> m_Toggle;
  Ref<Label> m_Label;
};
