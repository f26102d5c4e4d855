#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/frame_steps.hpp"
#include "engine/widgets/label.hpp"

// A wheel picker for texts, such as birthdays and cities. Its object holds "Scroll View/LabelPfb" (an entry,
// with its backing "Sprite") and the marks "Pos_0" (the middle) and "Pos_1" (the next place, with the scale
// of entries there). The owning window calls Update each frame.
class RollBorad : public Object {
 public:
  void Init(Node* go, MethodCallback2 selected);  // `selected` gets the middle text at rest
  void SetStrList(std::vector<std::string> texts, std::string select);
  bool Update(float seconds);  // true while turning
  void Release();              // stops the wheel where it is

  Color normalColor{104 / 255.0f, 69 / 255.0f, 102 / 255.0f, 1};
  float m_RollPos = 0;  // the entry in the middle, with fractions while it turns

 private:
  struct Entry {
    Ref<Label> label;
    Ref<Node> backing;
  };
  int Count() const { return static_cast<int>(entries.size()); }
  void OnPress(Node*, bool down);
  void OnDrag(Node*, Vector2 delta);
  bool Step();
  void Turn(float by);
  void Place();
  void Settle(int index);
  void EnsureLeastSpeed();

  Ref<Node> original;
  MethodCallback2 selected;
  Color centerColor;
  Vector3 center{0};
  float radius = 1, angle = 1, distance = 1;  // wheel radius; angle and arc between entries
  std::vector<Entry> entries;
  std::vector<std::string> texts;
  Ref<Label> middle;
  bool rolling = false, dragging = false;
  float speed = 0, dragged = 0;
  double pressed = 0;
  FrameSteps steps;
};
