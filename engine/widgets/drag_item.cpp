/*
 * Turns press and drag events into one start, moves in layout units and one end per drag, with
 * `dragging` keeping the steps in order.
 */
#include "engine/widgets/drag_item.hpp"

CLASS(DragItem, Component);

void DragItem::OnDrag(Vector2 pixels) {
  if (!std::exchange(dragging, true)) OnDragStart();
  OnDragMove(pixels * InterfaceRoot::PixelSize());
}

void DragItem::OnDragMove(Vector2 delta) {
  node->SetLocalPosition(node->LocalPosition() + Vector3(delta, 0));
}

void DragItem::OnPress(bool down) {
  if (down || !std::exchange(dragging, false)) return;
  const auto touch = InterfaceCamera::CurrentTouch();
  OnDragEnd(touch ? touch->current.get() : nullptr);
}
