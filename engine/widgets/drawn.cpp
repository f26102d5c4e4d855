/*
 * Finds out whether some widget would draw inside a rectangle of the screen. For a panel that the
 * caller accepts and whose camera is active, the rectangle is first cut down by the clipping
 * panels from there upwards. The panel's widgets are then tested against what is left, and the
 * search stops at the first hit.
 */
#include "engine/widgets/drawn.hpp"

#include "engine/widgets/interface.hpp"

namespace {

constexpr float kSeen = 0.1f;   // minimum alpha that counts as visible
constexpr float kOutline = 16;  // layout units that outlines may add

// A rectangle in screen pixels; empty if `low` > `high`.
struct Area {
  // Starts inside out, so the first point added sets both corners. `low` must be declared first,
  // as `high` is made from it.
  Vector2 low{std::numeric_limits<float>::max()}, high{-low};

  void Add(const Camera& eye, const Vector3& world) {
    const Vector2 corner(eye.WorldToScreen(world));
    low = glm::min(low, corner), high = glm::max(high, corner);
  }
  Area With(const Area& other) const { return {glm::max(low, other.low), glm::min(high, other.high)}; }
  // A single point has equal corners and is not empty, so an area of zero size can still be hit.
  bool IsEmpty() const { return low.x > high.x || low.y > high.y; }
};

// Clips `area` by the panel and its parents.
Area Clipped(const Panel* panel, const Camera& eye, Area area) {
  for (; panel; panel = panel->node->Parent() ? Panel::Of(panel->node->Parent()).get() : nullptr) {
    if (!panel->Clips()) continue;
    Area clip;
    for (auto& corner : panel->WorldCorners()) clip.Add(eye, corner);
    area = area.With(clip);
  }
  return area;
}

bool HasGeometryIn(Widget& widget, const Camera& eye, const Area& area) {
  const Rect rect = widget.LocalRect();
  Area near;
  for (float x : {rect.x - kOutline, rect.x + rect.width + kOutline})
    for (float y : {rect.y - kOutline, rect.y + rect.height + kOutline})
      near.Add(eye, widget.node->ToWorld({x, y, 0}));
  // Cheap tests come first, so OnFill builds geometry only for visible widgets near the area.
  if (near.With(area).IsEmpty() || !widget.IsVisible() || widget.FinalAlpha() < kSeen) return false;
  Geometry geometry;
  widget.OnFill(geometry);
  Area drawn;
  // A widget that fills in no vertices leaves `drawn` empty and does not count.
  for (auto& vertex : geometry.vertices) drawn.Add(eye, widget.node->ToWorld(vertex.position));
  return !drawn.With(area).IsEmpty();
}

}  // namespace

bool HasVisibleWidgetIn(const Rect& screenArea, const std::function<bool(const Panel&)>& counts) {
  const Vector2 corner(screenArea.x, screenArea.y);
  const Area whole{corner, corner + Vector2(screenArea.width, screenArea.height)};
  return std::ranges::any_of(Panel::All(), [&](const Panel* panel) {
    const auto camera = InterfaceCamera::For(panel->node);
    const auto eye = camera ? camera->GetCamera() : nullptr;
    if (!eye || !eye->IsActive() || !counts(*panel)) return false;
    const Area area = Clipped(panel, *eye, whole);
    return !area.IsEmpty() && std::ranges::any_of(panel->Widgets(), [&](Widget* widget) {
      return HasGeometryIn(*widget, *eye, area);
    });
  });
}
