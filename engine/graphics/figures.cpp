/*
 * Replaces the separate skinned parts of figures in a render list by merged, simplified ones.
 * MergeFigures() takes out the parts that can be merged, sorts them into groups with the same
 * bones and material, and puts one renderer back for each group, besides parts that must stay
 * apart. Merged meshes are cached in `figures` between frames and built when first needed.
 * ForgetUnseenFigures() drops those that have gone unused.
 */
#include "engine/graphics/figures.hpp"

#include "engine/graphics/coarse_mesh.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/graphics/gl.hpp"

namespace {

// Must stay ascending: ChooseMesh() counts the errors that pass and takes that count as the
// position of the largest.
constexpr float kErrors[] = {0.005f, 0.0075f, 0.011f, 0.016f, 0.024f, 0.036f};  // a figure is 1.5 units high

// The defaulted comparison follows the order of the fields: skeleton and material bring a group
// together, and the id gives its parts a fixed order, on which the cache key depends.
struct Member {
  std::uint32_t skeleton;  // id of its first bone
  const Material* material;
  int id;
  SkinnedMesh* part;
  auto operator<=>(const Member&) const = default;
};
using Group = std::span<const Member>;

struct MergedFigure {
  SkinnedMesh whole;
  std::shared_ptr<Mesh> fine;
  std::shared_ptr<Mesh> coarse[2][std::size(kErrors)];  // [0] visible, [1] for shadows; built on demand
  std::ptrdiff_t steps[2] = {-1, -1};                   // mesh in use: 0 is `fine`, n is `coarse[..][n - 1]`
  std::vector<std::shared_ptr<Mesh>> made;  // source meshes; kept, so that their addresses stay unique
  std::vector<std::size_t> apart;           // members drawn separately: another rest pose
  std::int64_t used = 0;
};
// A map leaves its entries in place when others are added, so pointers to `whole` in the render
// list stay valid while more figures are merged.
std::map<std::pair<std::uint32_t, std::size_t>, MergedFigure> figures;  // by first bone and parts

// Returns null if `renderer` cannot be merged.
SkinnedMesh* AsMergeable(Renderer* renderer) {
  auto* skin = dynamic_cast<SkinnedMesh*>(renderer);
  // A merged mesh is drawn with one material and one set of bones, so parts with a texture, tint
  // or materials of their own are refused. A texture offset is fine, as MergeParts() writes it
  // into the vertices.
  if (!skin || !skin->mesh || skin->mesh->parts.size() != 1 || skin->bones.empty() || skin->texture ||
      skin->mesh->weights.empty())
    return nullptr;
  const Color& tint = skin->tint;
  return tint.r == 1 && tint.g == 1 && tint.b == 1 && tint.a == 1 && skin->materials.empty() ? skin : nullptr;
}

bool HaveSameRestPose(const Mesh& one, const Mesh& other) {
  return std::ranges::equal(one.joints, other.joints, {}, &Mesh::Joint::toJoint, &Mesh::Joint::toJoint);
}

// Joins the parts into one mesh with the joints of the first. A part with other rest matrices
// would be deformed wrongly by these joints, so it is only noted in `apart`.
void MergeParts(MergedFigure& figure, Group group) {
  const Mesh& first = *group[0].part->mesh;
  Mesh& whole = *(figure.fine = std::make_shared<Mesh>());
  whole.joints = first.joints;
  for (std::size_t i = 0; i < group.size(); ++i) {
    const Mesh& mesh = *figure.made.emplace_back(group[i].part->mesh);
    if (!HaveSameRestPose(mesh, first)) {
      figure.apart.push_back(i);
      continue;
    }
    // Indices move up by the vertices already present: after a part of 100 vertices, index 5
    // becomes 105.
    auto shift = static_cast<std::uint32_t>(whole.vertices.size());
    for (auto vertex : mesh.vertices) {
      vertex.uv += group[i].part->textureOffset;
      whole.vertices.push_back(vertex);
    }
    whole.weights.insert(whole.weights.end(), mesh.weights.begin(), mesh.weights.end());
    for (auto index : mesh.indices) whole.indices.push_back(shift + index);
  }
  whole.parts = {{0, static_cast<std::uint32_t>(whole.indices.size()), first.parts[0].material}};
  whole.Measure();
}

void ChooseMesh(MergedFigure& figure, const MeshErrorLimits& limits) {
  SkinnedMesh& whole = figure.whole;
  // The fine mesh is in place while Pose() and Bounds() are asked, and stays if no step is
  // allowed.
  whole.mesh = figure.fine;
  const float scale = glm::length(Vector3(whole.Pose()[0]));
  const float allowed = limits.anywhere + limits.perUnit * glm::distance(limits.eye, whole.Bounds().center);
  // Errors grow with the figure's scale. At scale 1, with 0.002 anywhere and 0.001 per unit, a
  // distance of 10 allows 0.012: three errors pass, and step 3 uses 0.011.
  const auto wanted = std::ranges::count_if(kErrors, [&](float error) { return error * scale <= allowed; });
  // Each change rebuilds a SkinnedBatch, so a difference of one step can wait.
  constexpr int kPause = 16;  // frames
  auto& steps = figure.steps[limits.isShadow];
  // From step 2, a wish for 4 is granted at once, but one for 3 waits for a frame divisible by 16.
  // The initial -1 takes any wish. Shadows have their own step, so the two passes do not disturb
  // each other.
  if (steps < 0 || std::abs(wanted - steps) > 1 || Time::Frames() % kPause == 0) steps = wanted;
  if (!steps) return;
  auto& mesh = figure.coarse[limits.isShadow][steps - 1];
  if (!mesh) mesh = SimplifyMesh(*figure.fine, kErrors[steps - 1], limits.isShadow);
  whole.mesh = mesh;
}

void AddMerged(Group group, const MeshErrorLimits& limits, std::vector<Renderer*>& renderers) {
  std::size_t parts = 0;
  // Mesh addresses can serve as a key because `made` keeps the meshes alive, so no new mesh gets
  // the address of an old one.
  for (auto& member : group) parts = HashWith(parts, member.part->mesh.get(), member.part->textureOffset.y);
  MergedFigure& figure = figures[{group[0].skeleton, parts}];
  figure.used = Time::Frames();
  if (!figure.fine) MergeParts(figure, group);
  figure.whole.node = group[0].part->node;
  figure.whole.bones = group[0].part->bones;
  ChooseMesh(figure, limits);
  renderers.push_back(&figure.whole);
  for (std::size_t i : figure.apart) renderers.push_back(group[i].part);
}

}  // namespace

void MergeFigures(std::vector<Renderer*>& renderers, const MeshErrorLimits& limits) {
  static std::vector<Member> members;
  members.clear();
  // The predicate also collects what it removes. Renderers that cannot be merged keep their order.
  std::erase_if(renderers, [](Renderer* renderer) {
    SkinnedMesh* part = AsMergeable(renderer);
    if (part) members.push_back({part->bones[0].handle().id, part->MaterialOf(0), part->Id(), part});
    return part;
  });
  std::ranges::sort(members);
  for (auto first = members.begin(); first != members.end();) {
    const auto end = std::find_if(first + 1, members.end(), [&](const Member& next) {
      return next.material != first->material || next.part->bones != first->part->bones;
    });
    // A single opaque part still goes through AddMerged(), which simplifies it.
    if (end - first == 1 && BlendingOf(first->material->shader) != Blending::None)
      renderers.push_back(first->part);  // a transparent part, such as a face, is drawn alone
    else
      AddMerged({first, end}, limits, renderers);
    first = end;
  }
}

void ForgetUnseenFigures() {
  constexpr int kKept = 300;  // frames: figures may come back into view
  std::erase_if(figures, [](auto& entry) { return Cover::MayFree(entry.second.used, kKept); });
}
