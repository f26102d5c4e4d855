/*
 * Holds two small text helpers. One strips line breaks whenever its input field reports a change;
 * the other moves the node of a clipping panel while shifting the clip offset the opposite way, so
 * the visible window stays put and the label slides behind it.
 */
#include "client/ui/widgets/text_boxes.hpp"

CLASS(TextBoxIgnoreReturn, LuaBehaviour);
CLASS(RollLabel, LuaBehaviour);

void TextBoxIgnoreReturn::Wake() {
  LuaBehaviour::Wake();
  input = node->Get<InputField>();
  if (input) input->onChange.Add({this, &TextBoxIgnoreReturn::OnChanged});
}

void TextBoxIgnoreReturn::OnChanged() {
  SCRIPTED(TextBoxIgnoreReturn, OnChanged);
  input->SetValue(Replace(input->Value(), "\n", ""));
}

void RollLabel::Wake() {
  LuaBehaviour::Wake();
  panel = node->Get<Panel>();
  label = node->GetInChildren<Label>();
  if (!panel) return LogError("The roll label has no clipping panel component!");
  if (!label) return LogError("The roll label don't have Child Component UILabel!");
  start = node->LocalPosition();
  startOffset = panel->ClipOffset();
}

void RollLabel::Update() {
  if (!panel || !label) return;
  constexpr float kMargin = 4, kRest = 0.5f;
  const float excess = static_cast<float>(label->Width()) - panel->BaseClip().z;
  float x = start.x;
  if (excess > kMargin) {
    // A label of 300 in a window of 200 has an excess of 100 and travels 54 to either side of
    // start.
    const float left = start.x - excess / 2 - kMargin, right = start.x + excess / 2 + kMargin;
    float share = (node->LocalPosition().x - left) / (right - left);
    share += Time::Frame() * speed / excess * (toLeft ? -1.0f : 1.0f);
    if (share <= 0 || share >= 1) {
      if (!std::exchange(waiting, true))
        wait = kRest;
      else if ((wait -= Time::Frame()) <= 0) {
        waiting = false;
        toLeft = share >= 1;
      }
    }
    x = Lerp(left, right, share);
  }
  // A label that fits has x at start.x, so a shortened text returns there once and then costs
  // nothing.
  if (x == node->LocalPosition().x) return;
  node->SetLocalPosition({x, start.y, start.z});
  panel->SetClipOffset(startOffset - Vector2(x - start.x, 0));
}
