#include "engine/graphics/batch.hpp"

#include "engine/graphics/gl.hpp"

namespace {

std::vector<Batch*>& Batches() {
  static std::vector<Batch*> batches;
  return batches;
}

// Two triangles for each four corners; one buffer serves everybody.
void BindQuads(std::size_t quads) {
  static GLuint buffer = 0;
  static unsigned generation = 0;
  static std::size_t room = 0;
  if (generation != Screen::Generation()) {
    glGenBuffers(1, &buffer);
    generation = Screen::Generation();
    room = 0;
  }
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer);
  if (quads <= room) return;
  room = std::max<std::size_t>(quads * 2, 1024);
  std::vector<std::uint32_t> indices;
  indices.reserve(room * 6);
  for (std::uint32_t corner = 0; corner < room * 4; corner += 4)
    for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(corner + i);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * 4), indices.data(),
               GL_STATIC_DRAW);
}

// Names and signs of what is out of sight. Large batches are not worth the look.
bool LiesBesideTheScreen(const std::vector<PaintVertex>& vertices, const Matrix& toScreen) {
  constexpr std::size_t kMostCorners = 256;
  if (vertices.size() > kMostCorners) return false;
  int beyond = 0b1111;  // the sides beyond which all corners lie
  for (std::size_t i = 0; beyond && i < vertices.size(); ++i) {
    const Vector4 p = toScreen * Vector4(vertices[i].position, 1);
    beyond &= (p.x < -p.w) | (p.x > p.w) << 1 | (p.y < -p.w) << 2 | (p.y > p.w) << 3;
  }
  return beyond;
}

}  // namespace

Batch::Batch(Node* node) : node(node) { Batches().push_back(this); }
Batch::~Batch() { std::erase(Batches(), this); }
const std::vector<Batch*>& Batch::All() { return Batches(); }

PaintBuffer::~PaintBuffer() {
  if (Lost()) return;
  glDeleteVertexArrays(1, &array);
  glDeleteBuffers(2, buffers);
}

bool PaintBuffer::Lost() const { return !array || generation != Screen::Generation(); }

void PaintBuffer::Send(const std::vector<PaintVertex>& vertices, const std::vector<std::uint32_t>& indices) {
  bool fresh = Lost();
  if (fresh) {
    generation = Screen::Generation();
    glGenVertexArrays(1, &array);
    glGenBuffers(2, buffers);
  }
  glBindVertexArray(array);
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size() * sizeof(PaintVertex)),
               vertices.data(), GL_DYNAMIC_DRAW);
  if (fresh) {
    auto place = [](std::size_t offset) { return reinterpret_cast<const void*>(offset); };
    for (unsigned i = 0; i < 5; ++i) glEnableVertexAttribArray(i);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(PaintVertex),
                          place(offsetof(PaintVertex, position)));
    glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(PaintVertex), place(offsetof(PaintVertex, uv)));
    glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(PaintVertex),
                          place(offsetof(PaintVertex, color)));
    glVertexAttribIPointer(3, 1, GL_UNSIGNED_INT, sizeof(PaintVertex), place(offsetof(PaintVertex, page)));
    glVertexAttribPointer(4, 2, GL_FLOAT, GL_FALSE, sizeof(PaintVertex),
                          place(offsetof(PaintVertex, maskUv)));
  }
  if (indices.empty()) {
    BindQuads(vertices.size() / 4);
    count = static_cast<int>(vertices.size() / 4 * 6);
  } else {
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * 4), indices.data(),
                 GL_DYNAMIC_DRAW);
    count = static_cast<int>(indices.size());
  }
  glBindVertexArray(0);
}

void PaintBuffer::Draw() const {
  if (!count) return;
  glBindVertexArray(array);
  glDrawElements(GL_TRIANGLES, count, GL_UNSIGNED_INT, nullptr);
  glBindVertexArray(0);
  CountDrawCall();
}

unsigned BatchPainter::FormOf(const std::vector<Clip>& clips) {
  return clips.empty() ? Program::Plain : clips.size() == 1 ? Program::OneClip : Program::ThreeClips;
}

void BatchPainter::SetClips(const Program& program, const std::vector<Clip>& clips, const Matrix& toWorld) {
  if (clips.empty()) return;
  Matrix spaces[3];
  Vector4 regions[3];
  Vector2 softness[3];
  int count = clips.size() == 1 ? 1 : 3;
  for (int i = 0; i < count; ++i) {
    const Clip& clip = clips[std::min<std::size_t>(static_cast<std::size_t>(i), clips.size() - 1)];
    Node* space = clip.space.get();
    spaces[i] = space ? glm::inverse(space->World()) * toWorld : toWorld;
    Vector2 center = clip.region.Center();
    regions[i] = {center.x, center.y, clip.region.width / 2, clip.region.height / 2};
    softness[i] = clip.softness;
  }
  glUniformMatrix4fv(program.clip, count, GL_FALSE, &spaces[0][0][0]);
  glUniform4fv(program.clipRegion, count, &regions[0][0]);
  glUniform2fv(program.clipSoftness, count, &softness[0][0]);
}

void BatchPainter::Prepare(const Material* material, const std::array<std::shared_ptr<Texture>, 4>& textures,
                           const std::vector<Clip>& clips, const Matrix& toWorld,
                           const Matrix& viewProjection) {
  static const Shader* plain = FindShader("widget");
  const Shader* shader = material ? material->shader : plain;
  const unsigned pages = textures[2] || textures[3] ? Program::FourPages
                         : textures[1]              ? Program::TwoPages
                                                    : Program::Plain;
  const Program& program = Program::Use(shader, FormOf(clips) | pages);
  Matrix toScreen = viewProjection * toWorld;
  glUniformMatrix4fv(program.world, 1, GL_FALSE, &toScreen[0][0]);
  Color tint = material ? material->color : Color();
  glUniform4f(program.tint, tint.r, tint.g, tint.b, tint.a);
  Vector2 scale = material ? material->textureScale : Vector2(1),
          offset = material ? material->textureOffset : Vector2(0);
  glUniform4f(program.surface, scale.x, scale.y, offset.x, offset.y);
  SetClips(program, clips, toWorld);
  for (int i = 0; i < 4; ++i)
    if (i == 0 || textures[static_cast<std::size_t>(i)])
      BindTexture(i, i == 0 && material && material->texture ? material->texture
                                                             : textures[static_cast<std::size_t>(i)]);
  if (material && material->mask) BindTexture(4, material->mask);
  SetBlending(BlendingOf(shader));
}

void BatchPainter::Draw(Batch& batch, const Matrix& viewProjection) {
  if (LiesBesideTheScreen(batch.vertices, viewProjection * batch.node->World())) return;
  if (batch.changed || batch.buffer.Lost()) batch.buffer.Send(batch.vertices, batch.indices);
  batch.changed = false;
  Prepare(batch.material.get(), batch.textures, batch.clips, batch.node->World(), viewProjection);
  batch.buffer.Draw();
}
