#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/input_field.hpp"
#include "engine/widgets/panel.hpp"

// Keeps line breaks out of the input field on its object.
class TextBoxIgnoreReturn : public LuaBehaviour {
 public:
  void Wake() override;

 private:
  void OnChanged();
  Ref<InputField> input;
};

// On a clipping panel: slides a too long label to and fro, with a rest at each end.
class RollLabel : public LuaBehaviour {
 public:
  void Wake() override;
  void Update() override;

 private:
  Ref<Panel> panel;
  Ref<Label> label;
  Vector3 start{0};
  Vector2 startOffset{0};
  float speed = 10;  // layout units a second
  bool toLeft = true, waiting = false;
  float wait = 0;
};
