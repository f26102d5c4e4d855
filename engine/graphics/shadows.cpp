#include "engine/graphics/shadows.hpp"

#include "engine/graphics/figures.hpp"

namespace {

struct Map {
  int side;
  GLuint texture = 0, frame = 0;
  Matrix space{1};
};
Map maps[2] = {{3072}, {1024}};
unsigned generation = 0;
std::size_t sceneryStamp = 0;

void MakeMaps() {
  if (generation == Screen::Generation()) return;
  generation = Screen::Generation();
  sceneryStamp = 0;
  for (Map& map : maps) {
    glGenTextures(1, &map.texture);
    glActiveTexture(GL_TEXTURE5);
    glBindTexture(GL_TEXTURE_2D, map.texture);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT16, map.side, map.side);
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
      glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
    glGenFramebuffers(1, &map.frame);
    glBindFramebuffer(GL_FRAMEBUFFER, map.frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, map.texture, 0);
    GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glReadBuffer(GL_NONE);
  }
}

void DrawMap(Map& map, const std::vector<Renderer*>& casters) {
  FrameBlock frame{};
  frame.viewProjection = map.space;
  SendFrame(frame);
  glBindFramebuffer(GL_FRAMEBUFFER, map.frame);
  glViewport(0, 0, map.side, map.side);
  glDisable(GL_SCISSOR_TEST);
  glDepthMask(GL_TRUE);
  glEnable(GL_DEPTH_TEST);
  glDepthRangef(0, 1);
  glClear(GL_DEPTH_BUFFER_BIT);
  SetBlending(Blending::None);
  glDisable(GL_CULL_FACE);
  glEnable(GL_POLYGON_OFFSET_FILL);
  glPolygonOffset(2, 4);
  static const Shader* paint = FindShader("paint");
  for (Renderer* caster : casters) {
    const Mesh& mesh = **caster->Shape();
    const Program& program =
        Program::Use(paint, Program::Caster | (mesh.weights.empty() ? 0 : Program::Skinned));
    for (std::size_t part = 0; part < mesh.parts.size(); ++part)
      if (auto* material = caster->MaterialOf(part); material && CastsShadow(material->shader))
        DrawMesh(*caster, program, part);
  }
  glDisable(GL_POLYGON_OFFSET_FILL);
}

// A square region seen from the sun. Its middle keeps to whole texels, or its edges would crawl.
Matrix FromSun(const Quaternion& sun, Vector3 center, float half, float depth, int side) {
  Vector3 seen = glm::conjugate(sun) * center;
  float texel = 2 * half / static_cast<float>(side);
  seen.x = std::round(seen.x / texel) * texel;
  seen.y = std::round(seen.y / texel) * texel;
  return glm::ortho(-half, half, -half, half, -depth, depth) * glm::translate(Matrix(1), -seen) *
         glm::mat4_cast(glm::conjugate(sun));
}

}  // namespace

void Shadows::Update(const Camera& camera, const Light& light, FrameBlock& frame) {
  MakeMaps();
  float reach = light.shadowDistance;
  Quaternion sun = LookRotation(-Vector3(frame.sunFrom));
  const Node& eye = *camera.node;
  // The view's middle, moving in steps so that the scenery's map can stay.
  Vector3 middle = eye.Position() + eye.Forward() * reach * 0.7f;
  middle = glm::round(middle / (reach / 4)) * (reach / 4);

  std::vector<Renderer*> scenery, moving;
  std::size_t stamp = std::hash<float>()(middle.x + middle.y * 31 + middle.z * 1009 + reach * 7);
  for (float part : {frame.sunFrom.x, frame.sunFrom.y, frame.sunFrom.z})
    stamp = stamp * 31 + std::hash<float>()(part);
  Vector3 low(1e9f), high(-1e9f);
  for (Renderer* renderer : Renderer::All()) {
    auto* shape = renderer->Shape();
    if (!renderer->castsShadow || !shape || !*shape || renderer->tint.a < 0.5f ||
        !camera.Sees(renderer->node->layer))
      continue;
    auto ball = renderer->Bounds();
    if (glm::distance(ball.center, middle) > ball.radius + reach * 1.3f) continue;
    if (renderer->fixed) {
      scenery.push_back(renderer);
      stamp = stamp * 31 + static_cast<std::size_t>(renderer->Id()) * 7 + renderer->node->Moves();
    } else if (camera.Sees(ball.center, ball.radius * 2)) {
      moving.push_back(renderer);
      Vector3 seen = glm::conjugate(sun) * ball.center;
      low = glm::min(low, seen - ball.radius);
      high = glm::max(high, seen + ball.radius);
    }
  }
  stamp |= 1;
  if (stamp != sceneryStamp) {
    sceneryStamp = stamp;
    maps[0].space = FromSun(sun, middle, reach, reach * 3, maps[0].side);
    DrawMap(maps[0], scenery);
  }
  if (moving.empty()) low = high = Vector3(0);
  Vector3 extent = (high - low) / 2.0f;
  float half = std::clamp(std::ceil(std::max(extent.x, extent.y) * 2) / 2, 1.0f, reach);
  maps[1].space =
      FromSun(sun, sun * ((low + high) / 2.0f), half, std::max(extent.z, half) + reach, maps[1].side);
  DrawMap(maps[1], MergeFigures(moving));
  for (int i = 0; i < 2; ++i) frame.shadow[i] = maps[i].space;
}

void Shadows::Bind() {
  if (generation != Screen::Generation()) return;  // nothing has cast one yet
  for (unsigned i = 0; i < 2; ++i) {
    glActiveTexture(GL_TEXTURE5 + i);
    glBindTexture(GL_TEXTURE_2D, maps[i].texture);
  }
}
