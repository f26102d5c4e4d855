/*
 * Takes the plain, rigid mesh renderers out of a list, sorts them by owner and appends one skinned
 * renderer for each run of up to 64 parts. The merged mesh is built once and kept in `things`
 * under its owner and a hash of its parts; afterwards only the nodes used as bones move it.
 * Another set of visible parts gets another entry. Entries that go unused are dropped by
 * ForgetUnseenMovingParts.
 */
#include "engine/graphics/moving_parts.hpp"

#include "engine/graphics/cover.hpp"
#include "engine/graphics/gl.hpp"
#include "engine/graphics/scenery.hpp"

namespace {

constexpr std::ptrdiff_t kMostBones = 64;   // limit of the shader
constexpr std::size_t kMostIndices = 6000;  // larger meshes are drawn alone

// The default comparison follows the order of the fields: owner first, so that an owner's parts
// lie side by side, then id, so that the same parts come in the same order, and thus with the same
// hash, in each frame.
struct Member {
  std::uint32_t owner;
  int id;
  MeshRenderer* part;
  auto operator<=>(const Member&) const = default;
};
using Group = std::span<const Member>;

struct MergedParts {
  SkinnedMesh whole;
  std::vector<std::shared_ptr<Mesh>> made;  // source meshes; kept, so that their addresses stay unique
  std::int64_t used = 0;
};
// A map leaves its entries in place while others are added or erased, which the renderer lists
// need, as they hold addresses of `whole`.
std::map<std::pair<std::uint32_t, std::size_t>, MergedParts> things;  // by owner and visible parts

// Blended surfaces depend on the order in which they are drawn, which merging would change.
bool IsSolid(const Mesh::Part& part) {
  return part.material && BlendingOf(part.material->shader) == Blending::None && part.material->color.a == 1;
}

// Returns null if `renderer` cannot be merged.
MeshRenderer* AsMergeable(Renderer* renderer) {
  auto* part = dynamic_cast<MeshRenderer*>(renderer);
  if (!part || !part->mesh || part->mesh->indices.size() > kMostIndices || Scenery::IsStill(*part))
    return nullptr;
  // The merged mesh takes over only the materials of the source mesh, so a renderer's own
  // materials, texture, tint or offset would be lost.
  const bool isPlain =
      part->materials.empty() && !part->texture && part->tint == Color() && part->textureOffset == Vector2(0);
  return isPlain && part->mesh->weights.empty() && std::ranges::all_of(part->mesh->parts, IsSolid) ? part
                                                                                                   : nullptr;
}

// Id of the node below the root: an avatar with its ride, a place with its boats.
std::uint32_t OwnerOf(Node* node) {
  while (node->Parent() && node->Parent()->Parent()) node = node->Parent();
  // With root, avatar, ride and wheel in a line, the loop climbs from the wheel to the avatar,
  // whose parent has no parent. A root yields its own id.
  return Ref<Node>(node).handle().id;
}

// Member i of the group becomes bone i, and its indices move up by the vertices before it: after a
// mesh of 100 vertices, index 5 of the next becomes 105.
void BuildMergedMesh(MergedParts& thing, Group group) {
  Mesh& whole = *(thing.whole.mesh = std::make_shared<Mesh>());
  std::vector<std::uint32_t> shifts;
  for (auto& member : group) {
    const Mesh& mesh = *thing.made.emplace_back(member.part->mesh);
    shifts.push_back(static_cast<std::uint32_t>(whole.vertices.size()));
    whole.vertices.insert(whole.vertices.end(), mesh.vertices.begin(), mesh.vertices.end());
    // Fills in only the vertices just added. The joint count is read before this part's joint is
    // added, so it is the part's own number; the default weights tie each vertex fully to it.
    whole.weights.resize(whole.vertices.size(), {.joints = {static_cast<std::uint8_t>(whole.joints.size())}});
    // The identity is right for `toJoint`, as the vertices already lie in the space of the part's
    // node.
    whole.joints.emplace_back();
    thing.whole.bones.emplace_back(member.part->node);
    for (auto& part : mesh.parts)
      if (!std::ranges::count(whole.parts, part.material, &Mesh::Part::material))
        whole.parts.push_back({0, 0, part.material});
  }
  // Shadow casters come first, to draw their shadows in one call.
  std::ranges::stable_partition(whole.parts, [](auto& part) { return CastsShadow(part.material->shader); });
  // Gathers each material's indices from all meshes into one range: 300 from one mesh and 60 from
  // another become a single part of 360.
  for (auto& merged : whole.parts) {
    merged.first = static_cast<std::uint32_t>(whole.indices.size());
    for (std::size_t i = 0; i < group.size(); ++i)
      for (auto& part : thing.made[i]->parts)
        if (part.material == merged.material)
          for (auto index : std::span(thing.made[i]->indices).subspan(part.first, part.count))
            whole.indices.push_back(shifts[i] + index);
    merged.count = static_cast<std::uint32_t>(whole.indices.size()) - merged.first;
  }
  whole.Measure();
  thing.whole.node = group[0].part->node;
}

Renderer* MergeGroup(Group group) {
  std::size_t parts = 0;
  // Each id goes into the hash along with the mesh, so two wheels that share a mesh still count as
  // different parts.
  for (auto& member : group) parts = HashWith(parts, member.id, member.part->mesh.get());
  MergedParts& thing = things[{group[0].owner, parts}];
  thing.used = Time::Frames();
  if (!thing.whole.mesh) BuildMergedMesh(thing, group);
  return &thing.whole;
}

}  // namespace

void MergeMovingParts(std::vector<Renderer*>& renderers) {
  static std::vector<Member> members;
  members.clear();
  std::erase_if(renderers, [](Renderer* renderer) {
    MeshRenderer* part = AsMergeable(renderer);
    if (part) members.push_back({OwnerOf(part->node), part->Id(), part});
    return part;
  });
  std::ranges::sort(members);
  for (auto first = members.begin(); first != members.end();) {
    // The search starts behind `first`, so a group has at least one member, and stops after 64: an
    // owner with 100 parts gets groups of 64 and 36.
    const auto end = std::find_if(first + 1, first + std::min(kMostBones, members.end() - first),
                                  [&](const Member& next) { return next.owner != first->owner; });
    renderers.push_back(MergeGroup({first, end}));
    first = end;
  }
}

// Erasing an entry destroys its renderer, so a list from an earlier merge must no longer be in
// use.
void ForgetUnseenMovingParts() {
  constexpr int kKept = 300;  // frames: parts may come back into view
  std::erase_if(things, [](auto& entry) { return Cover::MayFree(entry.second.used, kKept); });
}
