#include "engine/widgets/drawn.hpp"

#include "engine/widgets/interface.hpp"

namespace {

constexpr float kSeen = 0.1f;   // paler things don't count
constexpr float kOutline = 16;  // units that words may reach beyond their widget

bool Draws(Widget& widget, const Vector3& world) {
  const Vector2 point(widget.node->ToLocal(world));
  const Rect rect = widget.LocalRect();
  const Rect near{rect.x - kOutline, rect.y - kOutline, rect.width + 2 * kOutline,
                  rect.height + 2 * kOutline};
  if (!near.Contains(point) || !widget.IsVisible() || widget.FinalAlpha() < kSeen) return false;
  Geometry geometry;
  widget.OnFill(geometry);
  Vector2 low(std::numeric_limits<float>::max()), high = -low;
  for (auto& vertex : geometry.vertices)
    low = glm::min(low, Vector2(vertex.position)), high = glm::max(high, Vector2(vertex.position));
  return Rect{low.x, low.y, high.x - low.x, high.y - low.y}.Contains(point);
}

}  // namespace

bool Drawn::At(Vector2 screenPoint, const std::function<bool(const Panel&)>& counts) {
  return std::ranges::any_of(Panel::All(), [&](const Panel* panel) {
    const auto camera = InterfaceCamera::For(panel->node);
    const auto eye = camera ? camera->GetCamera() : nullptr;
    if (!eye || !eye->IsActive() || !counts(*panel)) return false;
    const Vector3 world = eye->ScreenToWorld(Vector3(screenPoint, 0));
    return panel->IsInside(world) &&
           std::ranges::any_of(panel->Widgets(), [&](Widget* widget) { return Draws(*widget, world); });
  });
}
