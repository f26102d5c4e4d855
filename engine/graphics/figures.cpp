#include "engine/graphics/figures.hpp"

#include "engine/base/time.hpp"

namespace {

using Group = std::vector<SkinnedMesh*>;

struct Figure {
  std::unique_ptr<SkinnedMesh> whole;
  std::vector<std::shared_ptr<Mesh>> made;  // of these; kept, so that no other mesh takes their address
  std::int64_t used = 0;
};
std::map<std::pair<std::uint32_t, std::size_t>, Figure> figures;  // by the first bone and what hangs there

// None when it has to be drawn by itself.
SkinnedMesh* Part(Renderer* renderer) {
  auto* skin = dynamic_cast<SkinnedMesh*>(renderer);
  if (!skin || !skin->mesh || skin->mesh->parts.size() != 1 || skin->bones.empty() || skin->texture)
    return nullptr;
  const Color& tint = skin->tint;
  return tint.r == 1 && tint.g == 1 && tint.b == 1 && tint.a == 1 && skin->materials.empty() ? skin : nullptr;
}

bool Fits(const SkinnedMesh& part, const SkinnedMesh& first) {
  if (part.bones != first.bones || part.mesh->joints.size() != first.mesh->joints.size()) return false;
  return std::equal(part.mesh->joints.begin(), part.mesh->joints.end(), first.mesh->joints.begin(),
                    [](auto& a, auto& b) { return a.toJoint == b.toJoint; });
}

std::shared_ptr<Mesh> Join(const Group& group) {
  auto whole = std::make_shared<Mesh>();
  whole->joints = group[0]->mesh->joints;
  for (auto* part : group) {
    const Mesh& mesh = *part->mesh;
    auto first = static_cast<std::uint32_t>(whole->vertices.size());
    for (auto vertex : mesh.vertices) {
      vertex.uv += part->textureOffset;
      whole->vertices.push_back(vertex);
    }
    whole->weights.insert(whole->weights.end(), mesh.weights.begin(), mesh.weights.end());
    for (auto index : mesh.indices) whole->indices.push_back(first + index);
  }
  whole->parts = {{0, static_cast<std::uint32_t>(whole->indices.size()), group[0]->mesh->parts[0].material}};
  whole->Measure();
  return whole;
}

SkinnedMesh* Whole(const Group& group) {
  std::size_t parts = 0;
  for (auto* part : group)
    parts = parts * 1000003 + std::hash<const void*>()(part->mesh.get()) +
            std::hash<float>()(part->textureOffset.y);
  Figure& figure = figures[{group[0]->bones[0].handle().id, parts}];
  figure.used = Time::Frames();
  if (!figure.whole) {  // dressed anew
    for (auto* part : group) figure.made.push_back(part->mesh);
    figure.whole = std::make_unique<SkinnedMesh>();
    figure.whole->mesh = Join(group);
  }
  figure.whole->node = group[0]->node;
  figure.whole->bones = group[0]->bones;
  return figure.whole.get();
}

}  // namespace

std::vector<Renderer*> MergeFigures(const std::vector<Renderer*>& renderers) {
  std::vector<Renderer*> result;
  std::map<std::pair<std::uint32_t, const Material*>, Group> groups;
  for (auto* renderer : renderers) {
    SkinnedMesh* part = Part(renderer);
    if (!part) {
      result.push_back(renderer);
      continue;
    }
    auto& group = groups[{part->bones[0].handle().id, part->MaterialOf(0)}];
    if (group.empty() || Fits(*part, *group[0]))
      group.push_back(part);
    else
      result.push_back(part);
  }
  for (auto& [key, group] : groups)
    if (group.size() == 1)
      result.push_back(group[0]);
    else
      result.push_back(Whole(group));
  constexpr int kKept = 60;  // frames: who leaves the picture may come back
  std::erase_if(figures, [](auto& entry) { return entry.second.used + kKept < Time::Frames(); });
  return result;
}
