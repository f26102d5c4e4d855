/*
 * Renders depth maps of shadow casters as the sun sees them, and hands their matrices to the
 * surface shaders. Each Update makes the maps if the GL context is new, sorts visible casters into
 * still and moving ones, and draws the two groups into separate maps. The still map is kept
 * between calls by comparing a hash of its content; the moving map is drawn each time. Drawing a
 * map uploads its own frame block, so the caller must upload the camera's block after Update. Bind
 * then attaches the maps for the main pass.
 */
#include "engine/graphics/shadows.hpp"

#include "engine/graphics/figures.hpp"
#include "engine/graphics/moving_parts.hpp"
#include "engine/graphics/scenery.hpp"
#include "engine/graphics/skinned_batch.hpp"

namespace {

// `space` takes world points to the map's clip space, -1 to 1; the surface shader shifts that to 0
// to 1 for its lookup.
struct ShadowMap {
  int side;
  GLuint texture = 0, frame = 0;
  Matrix space{1};
};
// Scenery first, moving objects second. The shader's shadows[] and the frame's shadow[] use the
// same order.
ShadowMap maps[2] = {{3072}, {1024}};
unsigned generation = 0;
// Hash of what the scenery map shows. 0 means nothing yet, a value that UpdateSceneryShadows never
// stores.
std::size_t sceneryStamp = 0;

// Bounds of some objects in the sun's view.
struct Extent {
  // The limits start inverted, so the first point replaces both. Without points, Middle and Half
  // both come out as zero.
  Vector3 low{1e9f}, high{-1e9f};
  void Add(const Vector3& point, float radius) {
    low = glm::min(low, point - radius), high = glm::max(high, point + radius);
  }
  Vector3 Middle() const { return (low + high) / 2.0f; }
  Vector3 Half() const { return glm::max(high - low, Vector3(0)) / 2.0f; }
  float HalfSide() const { return std::max(Half().x, Half().y); }
};

std::size_t PartCount(const Renderer& renderer) { return (*renderer.Shape())->parts.size(); }

bool Casts(const Renderer& renderer, std::size_t part) {
  auto* material = renderer.MaterialOf(part);
  return material && CastsShadow(material->shader);
}

// Casters that pass have a shape with a mesh, which the code below dereferences without testing
// again. Fading objects lose their shadow at once when their alpha falls below 0.5.
bool Casts(const Renderer& renderer) {
  auto* shape = renderer.Shape();
  if (!renderer.castsShadow || !shape || !*shape || renderer.tint.a < 0.5f) return false;
  for (std::size_t part = 0; part < PartCount(renderer); ++part)
    if (Casts(renderer, part)) return true;
  return false;
}

void CreateShadowMaps() {
  if (generation == Screen::ContextGeneration()) return;
  generation = Screen::ContextGeneration();
  // The new texture is empty, so the scenery must be drawn even if it has not changed.
  sceneryStamp = 0;
  for (ShadowMap& map : maps) {
    glGenTextures(1, &map.texture);
    glActiveTexture(GL_TEXTURE5);
    glBindTexture(GL_TEXTURE_2D, map.texture);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT16, map.side, map.side);
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
      glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    // sampler2DShadow needs compare mode: a lookup returns 1 where the point is no farther from
    // the sun than the stored depth.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
    glGenFramebuffers(1, &map.frame);
    glBindFramebuffer(GL_FRAMEBUFFER, map.frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, map.texture, 0);
    // The framebuffer has no colour attachment, so drawing and reading colours are turned off.
    GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glReadBuffer(GL_NONE);
  }
}

void DrawShadowMap(ShadowMap& map, const std::vector<Renderer*>& casters) {
  FrameBlock frame{};
  frame.viewProjection = map.space;
  UploadFrameBlock(frame);
  glBindFramebuffer(GL_FRAMEBUFFER, map.frame);
  glViewport(0, 0, map.side, map.side);
  // glClear obeys the scissor test and the depth mask, so both are set before it; otherwise old
  // depths could remain.
  glDisable(GL_SCISSOR_TEST);
  glDepthMask(GL_TRUE);
  glEnable(GL_DEPTH_TEST);
  glDepthRangef(0, 1);
  glClear(GL_DEPTH_BUFFER_BIT);
  SetBlending(Blending::None);
  // Faces turned away from the sun cast as well, so open or one-sided meshes leave no holes in
  // their shadow.
  glDisable(GL_CULL_FACE);
  glEnable(GL_POLYGON_OFFSET_FILL);
  // Pushes stored depths away from the sun, more on steep slopes, so that lit surfaces do not
  // shade themselves.
  glPolygonOffset(2, 4);
  static const Shader* paint = FindShader("paint");
  for (Renderer* caster : casters) {
    const Mesh& mesh = **caster->Shape();
    const Program& program = Program::Use(paint, Program::Caster | MeshPainter::ProgramFormOf(*caster));
    std::uint32_t first = 0, end = 0;  // consecutive parts are drawn in one call
    for (std::size_t part = 0; part < mesh.parts.size(); ++part) {
      if (!Casts(*caster, part)) continue;
      // A gap ends the run. With parts at 0 to 30, 30 to 42 and 60 to 66, the first call draws 42
      // indices from 0, and the call after the loop draws 6 from 60.
      if (mesh.parts[part].first != end) {
        DrawMesh(*caster, program, first, end - first);
        first = mesh.parts[part].first;
      }
      end = mesh.parts[part].first + mesh.parts[part].count;
    }
    DrawMesh(*caster, program, first, end - first);
  }
  glDisable(GL_POLYGON_OFFSET_FILL);
}

// The sun's view of a square region. Its centre snaps to texels, or shadow edges would crawl.
Matrix SunViewMatrix(const Quaternion& sun, Vector3 center, float half, float depth, int side) {
  Vector3 seen = glm::conjugate(sun) * center;
  // With half 24 and 3072 texels, a texel is 0.015625 wide, and x = 0.1 snaps from 6.4 texels to
  // 6, or 0.09375. Depth needs no snapping, as it does not move edges.
  float texel = 2 * half / static_cast<float>(side);
  seen.x = std::round(seen.x / texel) * texel;
  seen.y = std::round(seen.y / texel) * texel;
  return glm::ortho(-half, half, -half, half, -depth, depth) * glm::translate(Matrix(1), -seen) *
         glm::mat4_cast(glm::conjugate(sun));
}

// Visits each index of the casting parts, which is exact but slow; the caller repeats it only when
// its hash changes.
Extent ExtentOf(const std::vector<Renderer*>& scenery, const Quaternion& sun) {
  Extent extent;
  for (Renderer* renderer : scenery) {
    const Mesh& mesh = **renderer->Shape();
    const Matrix toSun = glm::mat4_cast(glm::conjugate(sun)) * renderer->node->World();
    for (std::size_t part = 0; part < mesh.parts.size(); ++part)
      if (Casts(*renderer, part))
        for (auto index : std::span(mesh.indices).subspan(mesh.parts[part].first, mesh.parts[part].count))
          extent.Add(Vector3(toSun * Vector4(mesh.vertices[index].position, 1)), 0);
  }
  return extent;
}

// The map covers the whole place, or, if that is much larger than the shadow distance, follows the view in
// steps.
void UpdateSceneryShadows(const std::vector<Renderer*>& scenery, const Quaternion& sun, Vector3 view,
                          float reach) {
  constexpr float kMostStretch = 1.5f;
  static Extent extent;
  static std::size_t measured = 0;
  std::size_t stamp = HashWith(1, sun.x, sun.y, sun.z, reach);
  for (Renderer* renderer : scenery) stamp = HashWith(stamp, renderer->Id(), renderer->node->MoveCount());
  // This hash leaves out the view, so walking about does not measure the scenery again.
  if (std::exchange(measured, stamp) != stamp) extent = ExtentOf(scenery, sun);
  const bool fits = extent.HalfSide() <= reach * kMostStretch;
  // The extent is in the sun's axes, so its middle is turned back into the world. Otherwise the
  // view is rounded: with reach 40 the steps are 10, and x = 23 gives 20, so the map is redrawn
  // only when a step is crossed.
  const Vector3 middle = fits ? sun * extent.Middle() : glm::round(view / (reach / 4)) * (reach / 4);
  // The lowest bit is set so that the stamp can never equal the 0 that forces a redraw.
  stamp = HashWith(stamp, middle.x, middle.y, middle.z) | 1;
  if (std::exchange(sceneryStamp, stamp) == stamp) return;
  const float half = fits ? std::max(extent.HalfSide(), reach) : reach;
  maps[0].space = SunViewMatrix(sun, middle, half, reach * 3, maps[0].side);
  DrawShadowMap(maps[0], scenery);
}

// Shadows need no material, so skinned meshes of any material are merged.
void JoinSkinnedMeshes(std::vector<Renderer*>& casters) {
  static std::vector<SkinnedBatch::Member> members;
  for (unsigned group = 0; group < SkinnedBatch::kGroups; ++group) {
    members.clear();
    // Joined meshes leave the list, and their batch is added after the loop. A mesh whose parts
    // would exceed kMost stays and is drawn alone. Batches added for earlier groups are not
    // SkinnedMesh objects, so they cannot join again.
    std::erase_if(casters, [&](Renderer* caster) {
      if (!SkinnedBatch::CanJoin(*caster) || SkinnedBatch::GroupOf(*caster) != group ||
          members.size() + PartCount(*caster) > SkinnedBatch::kMost)
        return false;
      for (std::size_t part = 0; part < PartCount(*caster); ++part)
        if (Casts(*caster, part)) members.push_back({static_cast<SkinnedMesh*>(caster), part});
      return true;
    });
    if (!members.empty()) casters.push_back(SkinnedBatch::Of(group, members));
  }
}

void UpdateMovingShadows(std::vector<Renderer*>& moving, const Extent& extent, const Quaternion& sun,
                         float reach) {
  // Rounds up to steps of 0.5, so the texel size does not change with each small movement: 3.2
  // becomes 3.5. With nothing moving, half is 1 and the map is still cleared, which removes old
  // shadows.
  const float half = std::clamp(std::ceil(extent.HalfSide() * 2) / 2, 1.0f, reach);
  ShadowMap& map = maps[1];
  map.space =
      SunViewMatrix(sun, sun * extent.Middle(), half, std::max(extent.Half().z, half) + reach, map.side);
  const float texel = 2 * half / static_cast<float>(map.side);
  MergeFigures(moving, {.anywhere = texel * 0.75f, .isShadow = true});
  MergeMovingParts(moving);
  JoinSkinnedMeshes(moving);
  DrawShadowMap(map, moving);
}

}  // namespace

// The caller must have set frame.sunFrom, the direction towards the sun. The region of interest is
// centred 0.7 of the shadow distance ahead of the camera.
void Shadows::Update(const Camera& camera, const Light& light, FrameBlock& frame) {
  CreateShadowMaps();
  const float reach = light.shadowDistance;
  const Quaternion sun = LookRotation(-Vector3(frame.sunFrom));
  const Vector3 view = camera.node->Position() + camera.node->Forward() * reach * 0.7f;

  static std::vector<Renderer*> scenery, moving;
  scenery.clear(), moving.clear();
  Extent extent;
  for (Renderer* renderer : Renderer::All()) {
    if (!camera.Sees(renderer->node->layer) || !Casts(*renderer)) continue;
    if (Scenery::IsStill(*renderer)) {
      scenery.push_back(renderer);
      continue;
    }
    auto ball = renderer->Bounds();
    // With a reach of 40, a ball of radius 1 counts up to 53 from the view's centre. The doubled
    // radius keeps casters just outside the picture, whose shadows may fall into it.
    if (glm::distance(ball.center, view) > ball.radius + reach * 1.3f ||
        !camera.Sees(ball.center, ball.radius * 2))
      continue;
    moving.push_back(renderer);
    extent.Add(glm::conjugate(sun) * ball.center, ball.radius);
  }
  // A camera without scenery, such as a preview, keeps the map of the place.
  if (!scenery.empty()) UpdateSceneryShadows(scenery, sun, view, reach);
  UpdateMovingShadows(moving, extent, sun, reach);
  // Sends each point to (2, 2, 2), which the shader turns into 1.5. That is outside the map, so it
  // counts as lit.
  const Matrix offTheMap(Vector4(0), Vector4(0), Vector4(0), Vector4(2));
  frame.shadow[0] = scenery.empty() ? offTheMap : maps[0].space;
  frame.shadow[1] = maps[1].space;
}

// Uses texture units 5 and 6; unit 7 belongs to the poses of skinned batches.
void Shadows::Bind() {
  if (generation != Screen::ContextGeneration()) return;  // no maps yet
  for (unsigned i = 0; i < 2; ++i) {
    glActiveTexture(GL_TEXTURE5 + i);
    glBindTexture(GL_TEXTURE_2D, maps[i].texture);
  }
}
