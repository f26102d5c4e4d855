/*
 * Merges skinned meshes into one mesh per key, and puts their bones into a texture with one row
 * per member. Of rebuilds the mesh only when needed but adds the poses on each call; BindPoses is
 * called when a batch is drawn. All batches share one pose list, uploaded at the first BindPoses,
 * so every Of call for an image must come before its first draw. The next Of after that starts a
 * new list.
 */
#include "engine/graphics/skinned_batch.hpp"

#include "engine/graphics/cover.hpp"
#include "engine/graphics/gl.hpp"

namespace {

constexpr std::size_t kRow = 192;  // texels: 3 per bone, for as many bones as the shader takes

// A map keeps its elements in place, so pointers from Of stay valid until ForgetUnseen erases the
// batch.
std::map<std::size_t, SkinnedBatch> crowds;  // by `key`, see SkinnedBatch::Of

// Poses of all batches in a camera's image: collected before the first is drawn, and uploaded together. Three
// textures take turns, so that no upload waits for the previous frame.
struct {
  std::vector<Vector4> rows;
  bool areSent = false;
  struct {
    GLuint name;
    GLsizei height;
  } textures[3] = {};
  std::size_t turn = 0;
  unsigned generation = 0;
} poses;

void SendPoses() {
  // Names from a lost context mean nothing in the new one, so they are dropped without being
  // deleted.
  if (std::exchange(poses.generation, Screen::ContextGeneration()) != Screen::ContextGeneration())
    for (auto& texture : poses.textures) texture = {};
  auto& [name, height] = poses.textures[poses.turn = (poses.turn + 1) % 3];
  const auto wanted = static_cast<GLsizei>(poses.rows.size() / kRow);
  // Storage made by glTexStorage2D cannot grow, so a new texture is made with twice the rows
  // needed: 10 wanted rows give 20. This keeps a slowly growing crowd from allocating each time.
  if (height < wanted) {
    glDeleteTextures(1, &name);
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA32F, kRow, height = wanted * 2);
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
      glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
  }
  glBindTexture(GL_TEXTURE_2D, name);
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, kRow, wanted, GL_RGBA, GL_FLOAT, poses.rows.data());
}

}  // namespace

// A batch is drawn with a single tint and texture offset, so only meshes with the default values
// can share it.
bool SkinnedBatch::CanJoin(const Renderer& renderer) {
  auto* skin = dynamic_cast<const SkinnedMesh*>(&renderer);
  return skin && skin->mesh && !skin->mesh->weights.empty() && skin->tint == Color() &&
         skin->textureOffset == Vector2(0);
}

// Small meshes all go to group 0, and large ones are spread over all four by their id. The result
// stays the same from frame to frame unless the mesh changes, so batches are not rebuilt
// needlessly.
unsigned SkinnedBatch::GroupOf(const Renderer& renderer) {
  constexpr std::size_t kLarge = 1500;  // indices
  constexpr unsigned kScatter = 2654435761u;
  const bool isLarge = (*renderer.Shape())->indices.size() > kLarge;
  return isLarge ? (static_cast<unsigned>(renderer.Id()) * kScatter >> 16) % kGroups : 0;
}

// `members` must not be empty. Sorting makes the comparison below independent of the order in
// which they were collected.
SkinnedBatch* SkinnedBatch::Of(std::size_t key, std::vector<Member>& members) {
  std::ranges::sort(members);
  SkinnedBatch& crowd = crowds[key];
  crowd.used = Time::Frames();
  crowd.texture = members[0].part == 0 ? members[0].skin->texture : nullptr;
  const auto meshOf = [](const Member& member) -> const auto& { return member.skin->mesh; };
  if (crowd.members != members || !std::ranges::equal(crowd.made, members, {}, {}, meshOf)) {
    crowd.members = members;
    crowd.BuildMesh();
  }
  crowd.AddPoses();
  return &crowd;
}

void SkinnedBatch::BuildMesh() {
  made.clear();
  mesh->vertices.clear(), mesh->weights.clear(), mesh->indices.clear();
  for (std::size_t owner = 0; owner < members.size(); ++owner) {
    // Added even if the part turns out empty, so that `made` stays in step with `members`.
    const Mesh& own = *made.emplace_back(members[owner].skin->mesh);
    const auto& part = own.parts[members[owner].part];
    const std::span corners(own.indices.data() + part.first, part.count);
    if (corners.empty()) continue;
    const auto [lowest, highest] = std::ranges::minmax(corners);
    // Only the vertices from lowest to highest are copied. With 500 vertices so far and lowest
    // 100, shift is 400, and corner 100 becomes 500. If lowest is the larger, the unsigned shift
    // wraps, and adding it wraps back.
    const auto shift = static_cast<std::uint32_t>(mesh->vertices.size()) - lowest;
    mesh->vertices.insert(mesh->vertices.end(), &own.vertices[lowest], &own.vertices[highest] + 1);
    mesh->weights.insert(mesh->weights.end(), &own.weights[lowest], &own.weights[highest] + 1);
    for (std::size_t i = lowest + shift; i < mesh->vertices.size(); ++i)
      mesh->vertices[i].normal[3] = static_cast<std::int8_t>(owner);  // this fourth byte is otherwise unused
    for (auto corner : corners) mesh->indices.push_back(corner + shift);
  }
  auto& [first, part] = members[0];
  const bool hasOwn = part < first->materials.size() && first->materials[part];
  mesh->parts = {{0, static_cast<std::uint32_t>(mesh->indices.size()),
                  hasOwn ? first->materials[part] : made[0]->parts[part].material}};
  MeshPainter::Send(*mesh);
}

// Member i gets row firstRow + i, matching the owner stored in its vertices. Rows are padded to
// full width: 30 bones fill 90 texels, and 102 follow. A pose must not exceed kRow entries, or the
// subtraction would no longer give a row's padding.
void SkinnedBatch::AddPoses() {
  if (std::exchange(poses.areSent, false)) poses.rows.clear();
  firstRow = static_cast<int>(poses.rows.size() / kRow);
  for (auto& member : members) {
    const auto& pose = member.skin->Pose();
    poses.rows.insert(poses.rows.end(), pose.begin(), pose.end());
    poses.rows.resize(poses.rows.size() + kRow - pose.size());
  }
}

// The program must already be in use, as the uniform goes to the current one. The first batch
// drawn uploads the poses of all; later ones only bind the texture.
void SkinnedBatch::BindPoses(const Program& program) const {
  glUniform1i(program.firstRow, firstRow);
  glActiveTexture(GL_TEXTURE7);
  if (std::exchange(poses.areSent, true))
    glBindTexture(GL_TEXTURE_2D, poses.textures[poses.turn].name);
  else
    SendPoses();
}

void SkinnedBatch::ForgetUnseen() {
  constexpr int kKept = 300;  // frames
  std::erase_if(crowds, [](auto& entry) { return Cover::MayFree(entry.second.used, kKept); });
}
