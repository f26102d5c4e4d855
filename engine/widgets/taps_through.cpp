/*
 * Replays a tap on this component's node at the button or input field that lies beneath its touch
 * box at the same point.
 */
#include "engine/widgets/taps_through.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/input_field.hpp"
#include "engine/widgets/interface.hpp"

CLASS(TapsThrough, Component);
FIELDS(TapsThrough, onlyToFields);

static bool HasInputFieldBeside(const Node& node) {
  const Node* row = node.Parent();
  for (int i = 0; row && i < row->ChildCount(); ++i)
    if (row->Child(i)->Get<InputField>()) return true;
  return false;
}

void TapsThrough::OnClick() {
  const auto touch = InterfaceCamera::CurrentTouch();
  const auto box = node->Get<BoxCollider>();
  if (!touch || !box) return;
  // With its own box on, this node could be the topmost hit and hide what lies below; the box is
  // needed again for the next tap.
  box->SetEnabled(false);
  const Ref<Node> meant = InterfaceCamera::TopMost(touch->position);
  box->SetEnabled(true);
  if (!meant || !(meant->Get<Button>() || meant->Get<InputField>())) return;
  if (onlyToFields && !HasInputFieldBeside(*meant)) return;
  InterfaceCamera::Press(meant.get(), true);
  InterfaceCamera::Press(meant.get(), false);
  InterfaceCamera::Click(meant.get());
}
