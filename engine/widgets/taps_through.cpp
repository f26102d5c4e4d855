#include "engine/widgets/taps_through.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/input_field.hpp"
#include "engine/widgets/interface.hpp"

CLASS(TapsThrough, Component);

void TapsThrough::OnClick() {
  const auto touch = InterfaceCamera::CurrentTouch();
  const auto box = node->Get<BoxCollider>();
  if (!touch || !box) return;
  box->SetEnabled(false);
  const Ref<Node> meant = InterfaceCamera::TopMost(touch->position);
  box->SetEnabled(true);
  if (!meant || !(meant->Get<Button>() || meant->Get<InputField>())) return;
  InterfaceCamera::Press(meant.get(), true);
  InterfaceCamera::Press(meant.get(), false);
  InterfaceCamera::Click(meant.get());
}
