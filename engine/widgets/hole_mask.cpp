/*
 * Covers the widget's rectangle except for a hole and tells which points lie in that hole. SetHole
 * replaces the shape and its rectangle together and marks the widget changed. LetsThrough and
 * OnFill read both, so the drawn gap matches the points that pass.
 */
#include "engine/widgets/hole_mask.hpp"

CLASS(HoleMask, Widget);
PRIVATE_FIELDS(HoleMask, shape, hole);
METHODS(HoleMask, SetHole, LetsThrough);

void HoleMask::SetHole(HoleShape newShape, const Rect& newHole) {
  shape = newShape;
  hole = newHole;
  MarkChanged();
}

bool HoleMask::LetsThrough(const Vector3& world) const {
  Vector2 point(node->ToLocal(world));
  if (shape == HoleShape::Rectangle) return hole.Contains(point);
  // Dividing by the radii turns the ellipse into a unit circle: in a hole of 200 by 100, a point
  // 50 right of the centre gives 0.5 and passes. Zero radii are refused before the division.
  Vector2 radius = Vector2(hole.width, hole.height) / 2.0f;
  return shape == HoleShape::Circle && radius.x > 0 && radius.y > 0 &&
         glm::length((point - hole.Center()) / radius) < 1;
}

void HoleMask::OnFill(Geometry& geometry) {
  // Without a shape, the hole is an empty rectangle in the lower left corner, so the strip above
  // it covers everything.
  Rect whole = LocalRect(), empty = shape == HoleShape::None ? Rect{whole.x, whole.y, 0, 0} : hole;
  std::uint32_t page = geometry.Page(Geometry::White());
  auto cover = [&](float left, float low, float right, float top) {
    // A strip vanishes where the hole reaches or passes the widget's edge.
    if (right > left && top > low)
      geometry.Quad({left, low, right - left, top - low}, {0, 0, 1, 1}, GetColor(), page);
  };
  float right = empty.x + empty.width, top = empty.y + empty.height;
  cover(whole.x, whole.y, whole.x + whole.width, empty.y);
  cover(whole.x, top, whole.x + whole.width, whole.y + whole.height);
  cover(whole.x, empty.y, empty.x, top);
  cover(right, empty.y, whole.x + whole.width, top);
  if (shape != HoleShape::Circle) return;
  // The corners between the circle and the square around it.
  constexpr int kSteps = 12;
  std::uint32_t color = Geometry::Packed(GetColor());
  Vector2 center = empty.Center(), radius(empty.width / 2, empty.height / 2);
  for (int quarter = 0; quarter < 4; ++quarter) {
    Vector2 way(quarter == 0 || quarter == 3 ? 1 : -1, quarter < 2 ? 1 : -1);
    Vector3 corner(center + radius * way, 0);
    auto at = [&](int step) {
      float angle =
          glm::radians(90.0f * static_cast<float>(quarter) + 90.0f * static_cast<float>(step) / kSteps);
      return Vector3(center + radius * Vector2(std::cos(angle), std::sin(angle)), 0);
    };
    // Each step fills the triangle between the corner and a piece of the arc; repeating the corner
    // makes four vertices, like a quad's.
    for (int i = 0; i < kSteps; ++i)
      for (const Vector3& point : {corner, at(i), at(i + 1), corner})
        geometry.vertices.push_back({point, {0.5f, 0.5f}, color, page});
  }
}
