#pragma once
#include "engine/widgets/panel.hpp"

// True if a widget draws in an area of the screen, touchable or not, on a panel that `counts`. Includes
// widgets created in this frame.
bool HasVisibleWidgetIn(const Rect& screenArea, const std::function<bool(const Panel&)>& counts);
inline bool HasVisibleWidgetAt(Vector2 screenPoint, const std::function<bool(const Panel&)>& counts) {
  return HasVisibleWidgetIn({screenPoint.x, screenPoint.y, 0, 0}, counts);
}
