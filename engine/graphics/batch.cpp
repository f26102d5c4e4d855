/*
 * Paints batches of textured vertices in the order given, with as few draw calls as pay off. Draw
 * gathers small plain neighbours that share at most four textures into one call, and paints large
 * or special batches alone. A batch painted alone normally keeps its vertices in its own buffer
 * until they change, while gathered ones go through buffers that are reused from frame to frame.
 * EndFrame must follow each frame to make those available again. GL objects belong to one context
 * generation and are made anew after it changes.
 */
#include "engine/graphics/batch.hpp"

#include "engine/graphics/gl.hpp"

namespace {

// Created on first use, so that a batch built during static initialisation already finds the list.
std::vector<Batch*>& Batches() {
  static std::vector<Batch*> batches;
  return batches;
}

// Binds the index buffer that all quads share: two triangles each.
void BindQuadIndices(std::size_t quads) {
  // A vertex array records the index buffer bound while it is active, so the caller binds its own
  // array first.
  static GLuint buffer = 0;
  static unsigned generation = 0;
  static std::size_t room = 0;
  if (generation != Screen::ContextGeneration()) {
    glGenBuffers(1, &buffer);
    generation = Screen::ContextGeneration();
    // The new buffer is empty, so this forces it to be filled below.
    room = 0;
  }
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer);
  if (quads <= room) return;
  // Doubling keeps refills rare: 600 quads make room for 1200, and 10 quads for 1024. The buffer
  // keeps its name, so vertex arrays that refer to it stay valid.
  room = std::max<std::size_t>(quads * 2, 1024);
  std::vector<std::uint32_t> indices;
  indices.reserve(room * 6);
  // Four corners make six indices; the second quad gets 4, 5, 6, 4, 6, 7.
  for (std::uint32_t corner = 0; corner < room * 4; corner += 4)
    for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(corner + i);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * 4), indices.data(),
               GL_STATIC_DRAW);
}

// The area that a small batch covers on the screen, which is 2 wide and high; 0 if it is outside.
float AreaOnScreen(const Batch& batch, const Matrix& toScreen) {
  // Starts inside out, so that a batch without vertices ends with a negative size and counts as 0.
  Vector2 low(1), high(-1);
  for (auto& vertex : batch.vertices) {
    const Vector4 p = toScreen * Vector4(vertex.position, 1);
    // The lower bound avoids division by zero or a negative w for points at or behind the eye.
    const Vector2 point = Vector2(p) / std::max(p.w, 1e-6f);
    low = glm::min(low, point), high = glm::max(high, point);
  }
  // Cuts the box to the screen: x from -3 to 0.5 and y from 0 to 0.5 give 1.5 * 0.5 = 0.75.
  const Vector2 size = glm::min(high, Vector2(1)) - glm::max(low, Vector2(-1));
  return size.x > 0 && size.y > 0 ? size.x * size.y : 0;
}

// Held by pointer, so references handed out stay valid when the list grows.
std::vector<std::unique_ptr<PaintBuffer>> passing;  // buffers for one frame's data, in order of use
std::size_t passingNow = 0;

// Returns a buffer for vertices that are sent each frame.
PaintBuffer& NextBuffer() {
  if (passingNow == passing.size()) passing.push_back(std::make_unique<PaintBuffer>());
  return *passing[passingNow++];
}

}  // namespace

// The list holds plain pointers, so the destructor has to take this one out.
Batch::Batch(Node* node) : node(node) { Batches().push_back(this); }
Batch::~Batch() { std::erase(Batches(), this); }
const std::vector<Batch*>& Batch::All() { return Batches(); }

PaintBuffer::~PaintBuffer() {
  // Names from a lost context may by now denote other objects in the new one, so they must not be
  // deleted.
  if (IsLost()) return;
  glDeleteVertexArrays(1, &array);
  glDeleteBuffers(2, buffers);
}

// A buffer that was never sent counts as lost too, which makes the first Send create its objects.
bool PaintBuffer::IsLost() const { return !array || generation != Screen::ContextGeneration(); }

void PaintBuffer::Send(const std::vector<PaintVertex>& vertices, const std::vector<std::uint32_t>& indices) {
  bool fresh = IsLost();
  if (fresh) {
    generation = Screen::ContextGeneration();
    glGenVertexArrays(1, &array);
    glGenBuffers(2, buffers);
  }
  // Bound first, because it records the attribute layout and the index buffer set below.
  glBindVertexArray(array);
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size() * sizeof(PaintVertex)),
               vertices.data(), GL_DYNAMIC_DRAW);
  // The layout refers to the buffer's name, which stays the same when new data is sent, so once
  // per vertex array is enough.
  if (fresh) {
    auto place = [](std::size_t offset) { return reinterpret_cast<const void*>(offset); };
    for (unsigned i = 0; i < 5; ++i) glEnableVertexAttribArray(i);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(PaintVertex),
                          place(offsetof(PaintVertex, position)));
    glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(PaintVertex), place(offsetof(PaintVertex, uv)));
    // GL_TRUE scales the bytes to 0..1, so 255 arrives as 1.
    glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(PaintVertex),
                          place(offsetof(PaintVertex, color)));
    glVertexAttribIPointer(3, 1, GL_UNSIGNED_INT, sizeof(PaintVertex), place(offsetof(PaintVertex, page)));
    glVertexAttribPointer(4, 2, GL_FLOAT, GL_FALSE, sizeof(PaintVertex),
                          place(offsetof(PaintVertex, maskUv)));
  }
  // No indices means that the vertices are quads: 8 vertices are 2 quads and draw 12 indices.
  if (indices.empty()) {
    BindQuadIndices(vertices.size() / 4);
    count = static_cast<int>(vertices.size() / 4 * 6);
  } else {
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * 4), indices.data(),
                 GL_DYNAMIC_DRAW);
    count = static_cast<int>(indices.size());
  }
  // Unbound, so that a later binding of an index buffer does not change this vertex array.
  glBindVertexArray(0);
}

void PaintBuffer::Draw() const {
  if (!count) return;
  glBindVertexArray(array);
  glDrawElements(GL_TRIANGLES, count, GL_UNSIGNED_INT, nullptr);
  glBindVertexArray(0);
  CountDrawCall();
}

// Two clips also use the form for three; SetClips fills the spare place.
unsigned BatchPainter::ProgramFormOf(const std::vector<Clip>& clips) {
  return clips.empty() ? Program::Plain : clips.size() == 1 ? Program::OneClip : Program::ThreeClips;
}

void BatchPainter::SetClips(const Program& program, const std::vector<Clip>& clips, const Matrix& toWorld) {
  if (clips.empty()) return;
  Matrix spaces[3];
  Vector4 regions[3];
  Vector2 softness[3];
  int count = clips.size() == 1 ? 1 : 3;
  for (int i = 0; i < count; ++i) {
    // Repeats the last clip where there are fewer than three: two clips fill the places as 0, 1,
    // 1. The repeat cuts away nothing more.
    const Clip& clip = clips[std::min<std::size_t>(static_cast<std::size_t>(i), clips.size() - 1)];
    Node* space = clip.space.get();
    // Takes a vertex to the world and then into the clip's own space, where the region is an
    // upright rectangle. Without a space, the region is in world coordinates.
    spaces[i] = space ? glm::inverse(space->World()) * toWorld : toWorld;
    Vector2 center = clip.region.Center();
    // Centre and half size: a region 100 wide and 40 high passes 50 and 20.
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
  // Comes before the uniforms, since those go to the program in use.
  const Program& program = Program::Use(shader, ProgramFormOf(clips) | pages);
  Matrix toScreen = viewProjection * toWorld;
  glUniformMatrix4fv(program.world, 1, GL_FALSE, &toScreen[0][0]);
  Color tint = material ? material->color : Color();
  glUniform4f(program.tint, tint.r, tint.g, tint.b, tint.a);
  Vector2 scale = material ? material->textureScale : Vector2(1),
          offset = material ? material->textureOffset : Vector2(0);
  glUniform4f(program.surface, scale.x, scale.y, offset.x, offset.y);
  SetClips(program, clips, toWorld);
  // The first texture is bound even if null, and a material's own texture takes its place. Other
  // empty places are skipped.
  for (int i = 0; i < 4; ++i)
    if (i == 0 || textures[static_cast<std::size_t>(i)])
      BindTexture(i, i == 0 && material && material->texture ? material->texture
                                                             : textures[static_cast<std::size_t>(i)]);
  if (material && material->mask) BindTexture(4, material->mask);
  SetBlending(BlendingOf(shader));
}

void BatchPainter::DrawAlone(Batch& batch, const Matrix& viewProjection) {
  // DrawInRuns handles only quads without a material, and splitting gains nothing with a single
  // texture.
  if (!HasGpu() && batch.textures[1] && !batch.material && batch.indices.empty())
    return DrawInRuns(batch, viewProjection);
  if (batch.changed || batch.buffer.IsLost()) batch.buffer.Send(batch.vertices, batch.indices);
  batch.changed = false;
  batch.depthTest ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
  // The vertices stay in the node's space, so a moving node needs a new matrix but no new upload.
  Prepare(batch.material.get(), batch.textures, batch.clips, batch.node->World(), viewProjection);
  batch.buffer.Draw();
}

// With software rendering, a pixel costs a lookup for each texture of its draw call. So large quads are drawn
// apart from those with other textures.
void BatchPainter::DrawInRuns(const Batch& batch, const Matrix& viewProjection) {
  constexpr float kCall = 0.016f;  // a draw call costs as much as one lookup over this area
  const Matrix& world = batch.node->World();
  // The factor from local to screen area: scales of 0.01 and 0.02 give 0.0002, so a quad of 100 by
  // 50 covers 1 of the screen's 4.
  const float scale = std::abs(glm::determinant(glm::mat2(viewProjection * world)));
  batch.depthTest ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
  static std::vector<PaintVertex> run;
  std::array<std::shared_ptr<Texture>, 4> pages;
  float covered = 0;
  auto flush = [&] {
    PaintBuffer& buffer = NextBuffer();
    buffer.Send(run, {});
    Prepare(nullptr, pages, batch.clips, world, viewProjection);
    buffer.Draw();
    run.clear(), pages = {}, covered = 0;
  };
  // Finds the texture's place or else the first empty one. There is room, since a batch has at
  // most four textures and `pages` holds only those of this batch.
  auto placeOf = [&](const std::shared_ptr<Texture>& texture) {
    const auto known = std::ranges::find(pages, texture);
    return known != pages.end() ? known : std::ranges::find(pages, nullptr);
  };
  const auto& all = batch.vertices;
  for (std::size_t first = 0, end = 0; first < all.size(); first = end) {
    float area = 0;
    // Adds up neighbouring quads with the same page. The cross product of the two edges at the
    // first corner is the area of a quad.
    for (; end < all.size() && all[end].page == all[first].page; end += 4)
      area += scale * glm::length(glm::cross(all[end + 1].position - all[end].position,
                                             all[end + 3].position - all[end].position));
    const auto& texture = batch.textures[all[first].page];
    const auto others =
        pages.size() - std::ranges::count(pages, nullptr) - std::ranges::count(pages, texture);
    // Joining costs the new area one lookup per other texture, and a new texture costs the area so
    // far one more. With 0.01 gathered and 0.01 of a second texture, that is 0.02 and starts a new
    // run; with 0.005 each, it is 0.01 and they join.
    if (area * static_cast<float>(others) + (*placeOf(texture) ? 0 : covered) > kCall) flush();
    // Looked up again, because flush empties the places.
    const auto place = placeOf(texture);
    *place = texture;
    covered += area;
    for (; first < end; ++first)
      run.emplace_back(all[first]).page = static_cast<std::uint32_t>(place - pages.begin());
  }
  if (!run.empty()) flush();
}

// Small batches mostly move with avatars, so their vertices are sent each frame.
void BatchPainter::DrawTogether(std::span<Batch* const> batches,
                                const std::array<std::shared_ptr<Texture>, 4>& pages,
                                const Matrix& viewProjection) {
  static std::vector<PaintVertex> vertices;
  vertices.clear();
  for (Batch* batch : batches) {
    // Translates the batch's page numbers to the shared ones: if its first texture is second in
    // `pages`, page 0 becomes 1. Draw has made sure that `pages` holds them.
    std::uint32_t places[4] = {};
    for (std::size_t i = 0; i < 4 && batch->textures[i]; ++i)
      places[i] = static_cast<std::uint32_t>(std::ranges::find(pages, batch->textures[i]) - pages.begin());
    const Matrix& world = batch->node->World();
    for (PaintVertex vertex : batch->vertices) {
      // One call has one matrix, so vertices are moved to the world here and Prepare gets the
      // identity.
      vertex.position = Vector3(world * Vector4(vertex.position, 1));
      vertex.page = places[vertex.page];
      vertices.push_back(vertex);
    }
  }
  PaintBuffer& buffer = NextBuffer();
  buffer.Send(vertices, {});
  // The first speaks for all, since `fits` refuses a batch with another depth setting.
  batches[0]->depthTest ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
  Prepare(nullptr, pages, {}, Matrix(1), viewProjection);
  buffer.Draw();
}

void BatchPainter::Draw(std::span<Batch* const> batches, const Matrix& viewProjection) {
  // Each further texture slows down all pixels, so large batches are drawn alone.
  constexpr std::size_t kMostVertices = 256;
  // The whole screen is 4, so this is two percent of it.
  constexpr float kSmall = 0.08f;
  static std::vector<Batch*> together;
  std::array<std::shared_ptr<Texture>, 4> pages;
  auto flush = [&] {
    // A single batch uses its own buffer, which is not sent again while unchanged.
    if (together.size() == 1) DrawAlone(*together[0], viewProjection);
    if (together.size() > 1) DrawTogether(together, pages, viewProjection);
    together.clear();
    pages = {};
  };
  auto fits = [&](const Batch& batch) {
    if (!together.empty() && together[0]->depthTest != batch.depthTest) return false;
    // Tried on a copy, so that a refusal leaves `pages` as the gathered batches need it.
    auto wanted = pages;
    for (auto& texture : batch.textures) {
      if (!texture || std::ranges::count(wanted, texture)) continue;
      auto room = std::ranges::find(wanted, nullptr);
      if (room == wanted.end()) return false;
      *room = texture;
    }
    pages = wanted;
    return true;
  };
  for (Batch* batch : batches) {
    const bool isLong = batch->vertices.size() > kMostVertices;
    // A long batch counts as the whole screen without a look at its vertices, and so is drawn
    // alone.
    const float area = isLong ? 4 : AreaOnScreen(*batch, viewProjection * batch->node->World());
    if (area <= 0) continue;
    if (area > kSmall || batch->material || !batch->clips.empty() || !batch->indices.empty()) {
      // What was gathered comes earlier in the order, so it must be painted before this batch.
      flush();
      DrawAlone(*batch, viewProjection);
      continue;
    }
    // After flush nothing is gathered, so the second call succeeds and enters this batch's
    // textures.
    if (!fits(*batch)) flush(), fits(*batch);
    together.push_back(batch);
  }
  flush();
}

// The next frame starts again at the first buffer; without this, the list would grow with each
// frame.
void BatchPainter::EndFrame() { passingNow = 0; }
