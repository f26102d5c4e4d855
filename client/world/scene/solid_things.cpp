/*
 * Gathers obstacles for SightLines and WalkGround: takes the renderers marked as fixed, moves
 * their vertices to world space once per mesh, and hands on the triangles whose material uses a
 * solid shader and whose extent is small enough.
 */
#include "client/world/scene/solid_things.hpp"

#include "engine/graphics/renderer.hpp"

namespace {

// Longest allowed diagonal of a triangle's bounding box. A flat triangle filling half of a 10 by
// 10 square has 14.1 and is left out.
constexpr float kWidest = 12;

bool IsSolid(const Material* material) {
  const std::string_view shader = material ? material->ShaderName() : "";
  return shader == "paint" || shader == "brass" || shader == "glow";  // window panes use "glow"
}

}  // namespace

void SolidThings::Visit(const std::function<void(const std::array<Vector3, 3>&)>& visit) {
  for (Renderer* renderer : Renderer::All()) {
    if (!renderer->fixed || !renderer->Shape() || !*renderer->Shape()) continue;
    const Mesh& mesh = **renderer->Shape();
    const Matrix world = renderer->node->World();
    std::vector<Vector3> points;
    points.reserve(mesh.vertices.size());
    for (auto& vertex : mesh.vertices) points.emplace_back(world * Vector4(vertex.position, 1));
    for (std::size_t part = 0; part < mesh.parts.size(); ++part) {
      if (!IsSolid(renderer->MaterialOf(part))) continue;
      const auto* index = mesh.indices.data() + mesh.parts[part].first;
      for (std::size_t i = 0; i + 2 < mesh.parts[part].count; i += 3) {
        const auto &a = points[index[i]], &b = points[index[i + 1]], &c = points[index[i + 2]];
        if (glm::distance(glm::min(a, glm::min(b, c)), glm::max(a, glm::max(b, c))) <= kWidest)
          visit({a, b, c});
      }
    }
  }
}
