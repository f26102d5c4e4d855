#include "engine/graphics/figures.hpp"
#include "engine/graphics/gl.hpp"
#include "engine/graphics/particles.hpp"
#include "engine/graphics/shadows.hpp"

namespace {

// One part of a mesh, or a cloud of particles.
struct Item {
  Renderer* renderer;
  std::size_t part;
  const Material* material;
  float distance;
  bool blended;
};

// What stands at one place between the widgets.
struct Entry {
  DrawOrder order;
  Renderer* renderer;
  Batch* batch;
};

// Among widgets, in previews, and where nobody has set a light, it is always the golden hour, with the sun at
// the player's upper left.
const Light& Studio() {
  static const Light golden;
  return golden;
}
bool StudioLit(const Camera& camera) { return camera.layered || !camera.Sees(0) || !Light::Any(); }

void SetFrame(const Camera& camera, FrameBlock& frame) {
  frame.view = camera.View();
  frame.viewProjection = camera.Projection() * frame.view;
  // Rays meet in the eye, or all come from one side.
  frame.eye = camera.orthographic ? Vector4(-camera.node->Forward(), 0) : Vector4(camera.node->Position(), 1);
  const Light& light = StudioLit(camera) ? Studio() : Light::Now();
  auto strong = [](const Color& color, float strength) {
    return Vector4(Vector3(Linear(color)) * strength, 1);
  };
  Vector3 from = Normalized(light.sunFrom);
  if (StudioLit(camera)) from = camera.node->Rotation() * Normalized(Vector3(-0.5f, 0.64f, -0.58f));
  frame.sun = strong(light.sun, light.sunStrength);
  frame.sunFrom = Vector4(from, 0);
  frame.above = strong(light.above, 1);
  frame.below = strong(light.below, 1);
  frame.edge = strong(light.edge, light.edgeStrength);
  frame.haze = strong(light.haze, 1);
  float length = std::max(light.hazeTo - light.hazeFrom, 0.001f);
  frame.hazeRange = {light.hazeFrom, 1 / length, StudioLit(camera) ? 0 : light.hazeMost, 0};
  auto plainly = [](const Color& c) { return Vector4(c.r, c.g, c.b, 1); };
  frame.skyTop = plainly(light.skyTop);
  frame.skyMiddle = plainly(light.skyMiddle);
  frame.skyBottom = plainly(light.skyBottom);
}

// A camera that follows somebody may end up in a passer-by's head.
bool StandsInTheWay(const Renderer& renderer, const Renderer::Ball& ball, const Camera& camera) {
  return !camera.orthographic && camera.Sees(0) && dynamic_cast<const SkinnedMesh*>(&renderer) &&
         glm::distance(ball.center, camera.node->Position()) < ball.radius * 0.7f;
}

// Small pictures in picture (portraits, previews) go without shadows.
bool HasShadows(const Camera& camera) {
  return !camera.layered && !camera.orthographic && Light::Now().shadowStrength > 0 &&
         camera.viewport.width * camera.viewport.height > 0.4f;
}

void Clear(const Camera& camera, const FrameBlock& frame) {
  Rect area = camera.PixelRect();
  auto pixel = [](float v) { return static_cast<GLint>(std::lround(v)); };
  glViewport(pixel(area.x), pixel(area.y), pixel(area.width), pixel(area.height));
  glScissor(pixel(area.x), pixel(area.y), pixel(area.width), pixel(area.height));
  glEnable(GL_SCISSOR_TEST);
  glDepthMask(GL_TRUE);
  glDepthRangef(0, 1);
  Color color = camera.clear == CameraClear::Black ? Color{0, 0, 0, 1} : camera.background;
  glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
  GLbitfield what = 0;
  if (camera.clear == CameraClear::Color || camera.clear == CameraClear::Black) what |= GL_COLOR_BUFFER_BIT;
  if (camera.clear != CameraClear::Nothing && camera.clear != CameraClear::Black) what |= GL_DEPTH_BUFFER_BIT;
  if (what) glClear(what);
  if (camera.clear != CameraClear::Sky) return;
  static const Shader* sky = FindShader("sky");
  const Program& program = Program::Use(sky, Program::Plain);
  Matrix back = glm::inverse(frame.viewProjection);
  glUniformMatrix4fv(program.world, 1, GL_FALSE, &back[0][0]);
  SetBlending(Blending::None);
  glDisable(GL_DEPTH_TEST);
  glDepthMask(GL_FALSE);
  glBindVertexArray(0);
  glDrawArrays(GL_TRIANGLES, 0, 3);
}

void DrawItem(const Item& item, const std::vector<Clip>& clips, const FrameBlock& frame) {
  glDepthMask(item.blended && BlendingOf(item.material->shader) != Blending::None ? GL_FALSE : GL_TRUE);
  if (auto* particles = dynamic_cast<ParticleSystem*>(item.renderer))
    return particles->Paint(clips, frame.view, frame.viewProjection);
  const Mesh& mesh = **item.renderer->Shape();
  unsigned form = (mesh.weights.empty() ? 0u : unsigned(Program::Skinned)) | BatchPainter::FormOf(clips);
  if (item.material->mask) form |= Program::Masked;
  const Program& program = Program::Use(item.material->shader, form);
  BatchPainter::SetClips(program, clips, Matrix(1));
  const Material& m = *item.material;
  Color tint = m.color * item.renderer->tint;
  glUniform4f(program.tint, tint.r, tint.g, tint.b, tint.a);
  Vector2 offset = m.textureOffset + item.renderer->textureOffset;
  glUniform4f(program.surface, m.textureScale.x, m.textureScale.y, offset.x, offset.y);
  auto own = item.part == 0 ? item.renderer->texture : nullptr;
  if (own && m.texture) own->filter = m.texture->filter, own->repeat = m.texture->repeat;
  BindTexture(0, own ? own : m.texture);
  if (m.mask) BindTexture(4, m.mask);
  // Light and haze have no back.
  BlendingOf(m.shader) == Blending::None ? glEnable(GL_CULL_FACE) : glDisable(GL_CULL_FACE);
  SetBlending(item.blended || !clips.empty() ? std::max(BlendingOf(m.shader), Blending::Mix)
                                             : Blending::None);
  DrawMesh(*item.renderer, program, item.part);
}

// Meshes at one place: solid ones first, then what can be seen through from far to near.
void DrawRun(const Camera& camera, const std::vector<Renderer*>& run, const FrameBlock& frame) {
  static const Shader* hidden = FindShader("hidden");
  static const Material cloud("haze");
  std::vector<Item> items;
  for (Renderer* renderer : MergeFigures(run)) {
    auto ball = renderer->Bounds();
    float distance = glm::dot(ball.center - camera.node->Position(), camera.node->Forward()),
          reach = ball.radius;
    auto* shape = renderer->Shape();
    std::size_t parts = shape ? (*shape)->parts.size() : 1;
    for (std::size_t part = 0; part < parts; ++part) {
      const Material* material = shape ? renderer->MaterialOf(part) : &cloud;
      if (!material || material->shader == hidden) continue;
      bool blended =
          BlendingOf(material->shader) != Blending::None || renderer->tint.a * material->color.a < 1;
      items.push_back({renderer, part, material, blended ? distance : distance + reach, blended});
    }
  }
  std::sort(items.begin(), items.end(), [](const Item& a, const Item& b) {
    if (a.blended != b.blended) return b.blended;
    if (a.blended) return a.distance > b.distance;
    return a.distance < b.distance;  // what lies behind needs no colour
  });
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  static const std::vector<Clip> none;
  for (auto& item : items) {
    const DrawPlace* place = camera.layered ? item.renderer->PlaceAbove() : nullptr;
    auto* clips = place ? place->ClipsOfContent() : nullptr;
    DrawItem(item, clips ? *clips : none, frame);
  }
}

}  // namespace

void SendFrame(const FrameBlock& frame) {
  static GLuint buffer = 0;
  static unsigned generation = 0;
  if (generation != Screen::Generation()) {
    glGenBuffers(1, &buffer);
    generation = Screen::Generation();
  }
  glBindBuffer(GL_UNIFORM_BUFFER, buffer);
  glBufferData(GL_UNIFORM_BUFFER, sizeof frame, &frame, GL_DYNAMIC_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, 0, buffer);
}

void DrawMesh(const Renderer& renderer, const Program& program, std::size_t part) {
  Mesh& mesh = **renderer.Shape();
  MeshPainter::Bind(mesh);
  if (auto* skinned = dynamic_cast<const SkinnedMesh*>(&renderer); skinned && !mesh.weights.empty()) {
    auto& pose = skinned->Pose();
    glUniform4fv(program.bones, static_cast<GLsizei>(pose.size()), &pose[0][0]);
  } else {
    glUniformMatrix4fv(program.world, 1, GL_FALSE, &renderer.node->World()[0][0]);
  }
  const auto& range = mesh.parts[part];
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(range.count), GL_UNSIGNED_INT,
                 reinterpret_cast<const void*>(std::size_t(range.first) * 4));
  CountDrawCall();
}

void ScenePainter::Draw(const Camera& camera, bool paints) {
  // What it sees, in order. A scene camera draws the whole scene first and widgets upon it.
  std::vector<Entry> entries;
  for (Renderer* renderer : Renderer::All()) {
    auto* shape = renderer->Shape();
    if (!camera.Sees(renderer->node->layer) || (shape && !*shape) || renderer->tint.a <= 0) continue;
    auto ball = renderer->Bounds();
    if (!camera.Sees(ball.center, ball.radius) || StandsInTheWay(*renderer, ball, camera)) continue;
    renderer->seenNow = true;
    DrawOrder order = std::numeric_limits<DrawOrder>::min();
    if (camera.layered) {
      order = renderer->order;
      if (const DrawPlace* place = order ? nullptr : renderer->PlaceAbove()) order = place->OrderOfContent();
    }
    entries.push_back({order, renderer, nullptr});
  }
  if (!paints) return;
  const bool seesThings = !entries.empty();
  for (Batch* batch : Batch::All()) {
    Node* node = batch->node.get();
    if (node && batch->shown && node->IsActive() && camera.Sees(node->layer) && !batch->vertices.empty())
      entries.push_back({batch->order, nullptr, batch});
  }
  std::stable_sort(entries.begin(), entries.end(),
                   [](const Entry& a, const Entry& b) { return a.order < b.order; });

  FrameBlock frame{};
  SetFrame(camera, frame);
  if (seesThings && HasShadows(camera)) {
    Shadows::Update(camera, Light::Now(), frame);
    frame.hazeRange.w = Light::Now().shadowStrength;
  }
  SendFrame(frame);
  Shadows::Bind();
  BindFrame();
  Clear(camera, frame);
  glEnable(GL_CULL_FACE);
  glFrontFace(GL_CCW);

  int runs = 0, run = 0;
  for (std::size_t i = 0; i < entries.size(); ++i)
    runs += entries[i].renderer && (i == 0 || entries[i - 1].batch);
  std::vector<Renderer*> together;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (Renderer* renderer = entries[i].renderer) {
      together.push_back(renderer);
      if (i + 1 < entries.size() && entries[i + 1].renderer) continue;
      // Later runs stand before earlier ones: each has its own slice of the depth.
      ++run;
      glEnable(GL_CULL_FACE);
      glDepthRangef(1 - static_cast<float>(run) / static_cast<float>(runs),
                    1 - static_cast<float>(run - 1) / static_cast<float>(runs));
      DrawRun(camera, together, frame);
      together.clear();
    } else {
      Batch& batch = *entries[i].batch;
      glDisable(GL_CULL_FACE);
      glDepthMask(GL_FALSE);
      if (batch.depthTest)
        glEnable(GL_DEPTH_TEST);
      else
        glDisable(GL_DEPTH_TEST);
      BatchPainter::Draw(batch, frame.viewProjection);
    }
  }
}

void ScenePainter::EndFrame() {
  std::vector<std::pair<Ref<Component>, bool>> changed;
  for (Renderer* renderer : Renderer::All()) {
    bool now = std::exchange(renderer->seenNow, false);
    if (std::exchange(renderer->seen, now) != now)
      for (auto* component : renderer->node->Components()) changed.emplace_back(component, now);
  }
  for (auto& [component, now] : changed)
    if (component) component->TakeStep(LifeStep::OnVisible, now);
}
