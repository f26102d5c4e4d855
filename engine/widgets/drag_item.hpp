#pragma once
#include "engine/widgets/interface.hpp"

// An object that follows the finger that drags it. Subclasses override the steps.
class DragItem : public Component, public DragReceiver {
 public:
  virtual void OnDragStart() {}
  virtual void OnDragMove(Vector2 delta);  // layout units
  virtual void OnDragEnd(Node* /*under*/) {}
  void OnPress(bool down) override;
  void OnDrag(Vector2 pixels) override;

 protected:
  bool dragging = false;
};
