/*
 * Gathers the opaque parts of resting renderers on layers the camera sees, copies them into one
 * world-space mesh, and rewrites only that mesh's index list when the camera's matrix changes.
 * MergedRendererFor drives this: it hashes the gathered parts into a stamp, builds a new Merged if
 * the stamp differs, then culls. A renderer that moves drops out until it has rested, so it causes
 * one rebuild as it leaves and another as it returns. The mesh and the movement records are shared
 * by all calls until EndFrame frees them.
 */
#include "engine/graphics/scenery.hpp"

#include "engine/graphics/cover.hpp"
#include "engine/graphics/gl.hpp"

namespace {

constexpr int kRestFrames = 60;
// Smaller patches would cull more precisely, but give Cull more spheres to test and sort.
constexpr std::uint32_t kPatchTriangles = 32;

struct Movement {
  std::uint32_t moves;
  std::int64_t restsFrom = 0;  // frame from which it counts as still
};
std::unordered_map<int, Movement> movements;  // by the renderer's id

// Consecutive triangles with their bounding sphere.
struct Patch {
  // `first` and `end` count triangles, not indices, and `end` is exclusive.
  std::uint32_t first, end, part;
  Renderer::Ball ball;
};

// Raw pointers suffice, as pieces are read only while a Merged is being built.
struct Piece {
  const Renderer* renderer;
  const Material* material;
  std::size_t part;
};

class Merged {
 public:
  Merged(std::vector<Piece> pieces, std::size_t stamp);
  void Cull(const Camera& camera);

  const std::size_t stamp;
  MeshRenderer standIn;
  std::int64_t used = 0;

 private:
  void Add(const Piece& piece);
  void AddPatch(std::uint32_t first, std::uint32_t end);

  std::vector<std::array<std::uint32_t, 3>> triangles;
  std::vector<Vector4> planes;  // a plane per triangle; negative for an eye in front
  std::vector<Patch> patches;
  // The pointers lead into `patches`, which must not grow once the constructor is done.
  std::vector<std::pair<float, const Patch*>> seen;  // visible patches, with their distance
  // All zeros, so that the first Cull does not take the mesh for already culled.
  Matrix culledFor{0};
};
std::unique_ptr<Merged> merged;

Merged::Merged(std::vector<Piece> pieces, std::size_t stamp) : stamp(stamp) {
  standIn.mesh = std::make_shared<Mesh>();
  auto& parts = standIn.mesh->parts;
  // Sky, sea and lamps come last, as they are mostly hidden.
  std::ranges::stable_partition(pieces, [](auto& piece) { return CastsShadow(piece.material->shader); });
  for (auto& first : pieces) {
    // A material gets its part at its first piece, which also collects the later pieces that share
    // it.
    if (std::ranges::any_of(parts, [&](auto& part) { return part.material.get() == first.material; }))
      continue;
    auto& own = first.renderer->materials;
    const bool isOwn = first.part < own.size() && own[first.part];
    // The part must exist before Add runs, because AddPatch assigns its patches to the last part.
    parts.push_back({0, 0, isOwn ? own[first.part] : (*first.renderer->Shape())->parts[first.part].material});
    for (auto& piece : pieces)
      if (piece.material == first.material) Add(piece);
  }
  // Room for the worst case, everything visible, so that Cull need not reallocate.
  standIn.mesh->indices.reserve(triangles.size() * 3);
  seen.reserve(patches.size());
}

void Merged::Add(const Piece& piece) {
  const Mesh& mesh = **piece.renderer->Shape();
  const auto& part = mesh.parts[piece.part];
  const std::span corners(mesh.indices.data() + part.first, part.count);
  if (corners.empty()) return;
  const auto [lowest, highest] = std::ranges::minmax(corners);
  const Matrix& world = piece.renderer->node->World();
  auto& vertices = standIn.mesh->vertices;
  // May wrap below zero, which the later addition undoes: with 10 vertices present and a lowest
  // index of 50, the shift is -40 and corner 53 becomes 13.
  const auto shift = static_cast<std::uint32_t>(vertices.size()) - lowest;
  for (std::uint32_t i = lowest; i <= highest; ++i) {
    auto& vertex = vertices.emplace_back(mesh.vertices[i]);
    // Positions are baked into world space because the merged renderer has no node to place them.
    vertex.position = Vector3(world * Vector4(vertex.position, 1));
    auto& normal = vertex.normal;
    // The 0 keeps the node's translation out of a direction.
    const Vector3 turned = Normalized(Vector3(world * Vector4(normal[0], normal[1], normal[2], 0)));
    // The cast truncates, so half a unit is added away from zero first: 0.5 gives 63.5, then 64,
    // and -0.5 gives -64.
    for (int axis = 0; axis < 3; ++axis)
      normal[axis] = static_cast<std::int8_t>(turned[axis] * 127 + std::copysign(0.5f, turned[axis]));
  }
  auto first = static_cast<std::uint32_t>(triangles.size());
  for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
    auto& triangle =
        triangles.emplace_back() = {corners[i] + shift, corners[i + 1] + shift, corners[i + 2] + shift};
    const Vector3& corner = vertices[triangle[0]].position;
    // Left unnormalized, since only the sign is used. Corners (0,0,0), (1,0,0), (0,1,0) give
    // (0,0,1): an eye at z = -5 yields -5 and sees the triangle, one at z = 5 does not. A triangle
    // without area yields 0 and is never drawn.
    const Vector3 back =
        glm::cross(vertices[triangle[1]].position - corner, vertices[triangle[2]].position - corner);
    planes.emplace_back(back, -glm::dot(back, corner));
  }
  // Patches do not span pieces: 70 triangles make patches of 32, 32 and 6.
  for (const auto end = static_cast<std::uint32_t>(triangles.size()); first < end; first += kPatchTriangles)
    AddPatch(first, std::min(first + kPatchTriangles, end));
}

void Merged::AddPatch(std::uint32_t first, std::uint32_t end) {
  Vector3 low(1e9f), high(-1e9f);
  for (std::uint32_t i = first; i < end; ++i)
    for (std::uint32_t corner : triangles[i]) {
      const Vector3& position = standIn.mesh->vertices[corner].position;
      low = glm::min(low, position), high = glm::max(high, position);
    }
  const auto part = static_cast<std::uint32_t>(standIn.mesh->parts.size() - 1);
  // The sphere encloses the bounding box, so a box of 2 by 2 by 1 has a diagonal of 3 and a radius
  // of 1.5.
  patches.push_back({first, end, part, {(low + high) / 2.0f, glm::distance(low, high) / 2}});
}

void Merged::Cull(const Camera& camera) {
  const Matrix toScreen = camera.Projection() * camera.View();
  // With an unchanged matrix, the indices from the last call still hold.
  if (std::exchange(culledFor, toScreen) == toScreen) return;
  const Matrix rows = glm::transpose(toScreen);
  // Left, right, bottom and top of the view, from -w < x < w and -w < y < w. Near and far are not
  // tested.
  Vector4 sides[] = {rows[3] + rows[0], rows[3] - rows[0], rows[3] + rows[1], rows[3] - rows[1]};
  // Makes the dot products below true distances, comparable with a radius.
  for (auto& side : sides) side /= glm::length(Vector3(side));
  seen.clear();
  for (auto& patch : patches) {
    const Vector4 center(patch.ball.center, 1);
    if (std::ranges::all_of(sides, [&](auto& side) { return glm::dot(side, center) > -patch.ball.radius; }))
      seen.emplace_back(glm::dot(rows[3], center) + patch.ball.radius, &patch);
  }
  // Sorting by part first keeps each part's indices contiguous, as `first` and `count` require.
  // Within a part, near patches come first, so the depth test can reject what they cover.
  std::ranges::sort(seen, {}, [](auto& entry) { return std::pair(entry.second->part, entry.first); });

  Mesh& mesh = *standIn.mesh;
  mesh.indices.clear();
  for (auto& part : mesh.parts) part.count = 0;
  const Vector4 eye(camera.node->Position(), 1);
  for (auto [distance, patch] : seen) {
    auto& part = mesh.parts[patch->part];
    // A count of 0 means that no triangle of this part has been written yet, so its range starts
    // here.
    if (!part.count) part.first = static_cast<std::uint32_t>(mesh.indices.size());
    for (std::uint32_t i = patch->first; i < patch->end; ++i)
      if (glm::dot(planes[i], eye) < 0)
        for (std::uint32_t corner : triangles[i]) mesh.indices.push_back(corner);
    part.count = static_cast<std::uint32_t>(mesh.indices.size()) - part.first;
  }
  MeshPainter::SendIndices(mesh);
}

}  // namespace

bool Scenery::IsStill(const Renderer& renderer) {
  if (!renderer.fixed) return false;
  const std::uint32_t moves = renderer.node->MoveCount();
  // An unknown renderer is entered with its present count and `restsFrom` 0, so it is still at
  // once. One seen to have moved at frame 100 is still again from frame 160.
  Movement& movement = movements.try_emplace(renderer.Id(), Movement{moves}).first->second;
  if (std::exchange(movement.moves, moves) != moves) movement.restsFrom = Time::Frames() + kRestFrames;
  return Time::Frames() >= movement.restsFrom;
}

// The merged renderer has a single tint, texture and offset for everything, so renderers that set
// their own stay out. IsStill comes last and thus records only renderers that pass the other
// tests.
bool Scenery::IsMerged(const Renderer& renderer, const Material& material) {
  static const Shader* hidden = FindShader("hidden");
  if (!renderer.fixed || material.shader == hidden || BlendingOf(material.shader) != Blending::None)
    return false;
  auto* shape = renderer.Shape();
  return shape && (*shape)->weights.empty() && material.color.a == 1 && renderer.tint == Color() &&
         !renderer.texture && renderer.textureOffset == Vector2(0) && IsStill(renderer);
}

Renderer* Scenery::MergedRendererFor(const Camera& camera) {
  static std::vector<Piece> pieces;
  pieces.clear();
  std::size_t stamp = 0;
  for (const Renderer* renderer : Renderer::All()) {
    auto* shape = renderer->fixed && camera.Sees(renderer->node->layer) ? renderer->Shape() : nullptr;
    for (std::size_t part = 0; shape && *shape && part < (*shape)->parts.size(); ++part)
      if (auto* material = renderer->MaterialOf(part); material && IsMerged(*renderer, *material)) {
        pieces.push_back({renderer, material, part});
        // The stamp covers whatever would outdate the copied vertices or the parts: who takes
        // part, where they stand, and which mesh and material they use.
        stamp = HashWith(stamp, renderer->Id(), renderer->node->MoveCount(), shape->get(), material);
      }
  }
  if (pieces.empty()) return nullptr;
  // Replacing the mesh invalidates the pointer returned earlier, so callers must not keep it.
  if (!merged || merged->stamp != stamp) merged = std::make_unique<Merged>(pieces, stamp);
  merged->used = Time::Frames();
  merged->Cull(camera);
  return &merged->standIn;
}

void Scenery::EndFrame() {
  if (!merged || !Cover::MayFree(merged->used, kRestFrames)) return;
  merged.reset();
  // Drops records of vanished renderers too; those still present are entered afresh by IsStill.
  movements.clear();
}
