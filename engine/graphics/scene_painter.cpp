/*
 * Draws what a camera sees: meshes, particles, widgets and the sky. Draw marks the visible
 * renderers, prepares light, shadows and target, then adds the widgets and goes through all
 * entries in order. Neighbouring renderers form a run, whose parts are merged where possible,
 * sorted and drawn, opaque ones first. EndFrame belongs after the last camera of a frame, since it
 * turns the marks into visibility and tells the components about changes. Working lists are static
 * and reused, so drawing must not nest or run on two threads.
 */
#include "engine/graphics/cover.hpp"
#include "engine/graphics/figures.hpp"
#include "engine/graphics/gl.hpp"
#include "engine/graphics/moving_parts.hpp"
#include "engine/graphics/particles.hpp"
#include "engine/graphics/scenery.hpp"
#include "engine/graphics/shadows.hpp"
#include "engine/graphics/skinned_batch.hpp"

namespace {

// Something to draw: a part of a mesh, or a particle system.
struct Item {
  Renderer* renderer;
  std::size_t part;
  const Material* material;
  float distance;
  bool blended;
};

// A renderer or batch, with its drawing order.
struct Entry {
  DrawOrder order;
  std::size_t turn;  // breaks ties in `order`
  // Either `renderer` or `batch` is set, and the other is null.
  Renderer* renderer;
  Batch* batch;
};

// Default light, for interface cameras, previews and scenes without a light: golden hour, with the sun at the
// upper left.
const Light& DefaultLight() {
  static const Light golden;
  return golden;
}
bool UsesDefaultLight(const Camera& camera) { return camera.layered || !camera.Sees(0) || !Light::Any(); }

void FillFrameBlock(const Camera& camera, FrameBlock& frame) {
  frame.view = camera.View();
  frame.viewProjection = camera.Projection() * frame.view;
  // Eye position, or, if orthographic, the direction to the eye.
  frame.eye = camera.orthographic ? Vector4(-camera.node->Forward(), 0) : Vector4(camera.node->Position(), 1);
  const Light& light = UsesDefaultLight(camera) ? DefaultLight() : Light::Current();
  auto strong = [](const Color& color, float strength) {
    // The strength multiplies the linear colour, so twice the strength is twice the light.
    return Vector4(Vector3(ToLinear(color)) * strength, 1);
  };
  Vector3 from = Normalized(light.sunFrom);
  // Given relative to the camera and turned with it, so the light keeps its side of the view.
  if (UsesDefaultLight(camera)) from = camera.node->Rotation() * Normalized(Vector3(-0.5f, 0.64f, -0.58f));
  frame.sun = strong(light.sun, light.sunStrength);
  frame.sunFrom = Vector4(from, 0);
  frame.above = strong(light.above, 1);
  frame.below = strong(light.below, 1);
  frame.edge = strong(light.edge, light.edgeStrength);
  frame.haze = strong(light.haze, 1);
  // Keeps the division below finite if the haze begins and ends at one distance. From 20 to 120,
  // the factor is 0.01.
  float length = std::max(light.hazeTo - light.hazeFrom, 0.001f);
  frame.hazeRange = {light.hazeFrom, 1 / length, UsesDefaultLight(camera) ? 0 : light.hazeMost, 0};
  auto plainly = [](const Color& c) { return Vector4(c.r, c.g, c.b, 1); };
  frame.skyTop = plainly(light.skyTop);
  frame.skyMiddle = plainly(light.skyMiddle);
  frame.skyBottom = plainly(light.skyBottom);
}

// True if the camera is inside a figure, such as a passer-by.
bool IsCameraInside(const Renderer& renderer, const Renderer::Ball& ball, const Camera& camera) {
  // The ball is wider than the figure, hence 0.7: with a radius of 2, the camera must be nearer
  // than 1.4 to its centre.
  return !camera.orthographic && camera.Sees(0) && dynamic_cast<const SkinnedMesh*>(&renderer) &&
         glm::distance(ball.center, camera.node->Position()) < ball.radius * 0.7f;
}

// False for the interface and small views (portraits, previews), which need no shadows or merged scenery.
bool IsFullView(const Camera& camera) {
  return !camera.layered && !camera.orthographic && camera.viewport.width * camera.viewport.height > 0.4f;
}

MeshErrorLimits ErrorLimitsOf(const Camera& camera) {
  constexpr float kUnseenPixels = 0.6f;
  // The size of 0.6 pixels in the world. With 1080 rows, `share` is 1.2 / 1080 = 0.0011; a field
  // of view of 60 degrees makes that 0.00064 per unit of distance, or 0.0064 at a distance of 10.
  const float share = kUnseenPixels * 2 / std::max(camera.PixelRect().height, 1.0f);
  if (camera.orthographic) return {.anywhere = share * camera.size};
  return {.perUnit = share * std::tan(glm::radians(camera.fieldOfView) / 2), .eye = camera.node->Position()};
}

void Clear(const Camera& camera) {
  Rect area = camera.PixelRect();
  auto pixel = [](float v) { return static_cast<GLint>(std::lround(v)); };
  glViewport(pixel(area.x), pixel(area.y), pixel(area.width), pixel(area.height));
  // glClear heeds the scissor but not the viewport, so without this it would wipe the other views.
  glScissor(pixel(area.x), pixel(area.y), pixel(area.width), pixel(area.height));
  glEnable(GL_SCISSOR_TEST);
  // glClear leaves the depth as it is while the mask is off, as it is after widgets.
  glDepthMask(GL_TRUE);
  glDepthRangef(0, 1);
  Color color = camera.clear == CameraClear::Black ? Color{0, 0, 0, 1} : camera.background;
  glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
  GLbitfield what = 0;
  // Color clears both buffers, Black only the colour, Nothing neither. With Sky only the depth is
  // cleared, as DrawSky fills the rest.
  if (camera.clear == CameraClear::Color || camera.clear == CameraClear::Black) what |= GL_COLOR_BUFFER_BIT;
  if (camera.clear != CameraClear::Nothing && camera.clear != CameraClear::Black) what |= GL_DEPTH_BUFFER_BIT;
  if (what) glClear(what);
}

// Fills pixels that no solid object covers.
void DrawSky(const FrameBlock& frame) {
  static const Shader* sky = FindShader("sky");
  const Program& program = Program::Use(sky, Program::Plain);
  Matrix back = glm::inverse(frame.viewProjection);
  // The sky has no place in the world, so the uniform carries the way back from the screen to the
  // world.
  glUniformMatrix4fv(program.world, 1, GL_FALSE, &back[0][0]);
  SetBlending(Blending::None);
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  glDepthMask(GL_FALSE);
  glBindVertexArray(0);
  glDrawArrays(GL_TRIANGLES, 0, 3);
}

void DrawItem(const Item& item, const std::vector<Clip>& clips, const FrameBlock& frame, float clearance) {
  // Something that is only fading, with an opaque shader, still writes its depth, so that farther
  // surfaces drawn later do not show through it.
  glDepthMask(item.blended && BlendingOf(item.material->shader) != Blending::None ? GL_FALSE : GL_TRUE);
  if (auto* particles = dynamic_cast<ParticleSystem*>(item.renderer))
    return particles->Paint(clips, frame.view, frame.viewProjection, clearance);
  const Mesh& mesh = **item.renderer->Shape();
  unsigned form = MeshPainter::ProgramFormOf(*item.renderer) | BatchPainter::ProgramFormOf(clips);
  if (item.material->mask) form |= Program::Masked;
  const Program& program = Program::Use(item.material->shader, form);
  BatchPainter::SetClips(program, clips, Matrix(1));
  const Material& m = *item.material;
  Color tint = m.color * item.renderer->tint;
  glUniform4f(program.tint, tint.r, tint.g, tint.b, tint.a);
  Vector2 offset = m.textureOffset + item.renderer->textureOffset;
  glUniform4f(program.surface, m.textureScale.x, m.textureScale.y, offset.x, offset.y);
  auto own = item.part == 0 ? item.renderer->texture : nullptr;
  // The replacing texture takes over filter and repeat from the one it replaces. This changes the
  // texture object itself, for its other users too.
  if (own && m.texture) own->filter = m.texture->filter, own->repeat = m.texture->repeat;
  BindTexture(0, own ? own : m.texture);
  if (m.mask) BindTexture(4, m.mask);
  // Blended surfaces are double-sided.
  BlendingOf(m.shader) == Blending::None ? glEnable(GL_CULL_FACE) : glDisable(GL_CULL_FACE);
  // An opaque shader needs at least Mix when it fades or is clipped; otherwise its alpha would
  // have no effect.
  SetBlending(item.blended || !clips.empty() ? std::max(BlendingOf(m.shader), Blending::Mix)
                                             : Blending::None);
  DrawMesh(*item.renderer, program, mesh.parts[item.part].first, mesh.parts[item.part].count);
}

// Merges skinned meshes of the same material into one item. Also faces with the same texture: each lies on
// its head, so they may be drawn before other blended items.
void JoinSkinnedMeshes(std::vector<Item>& items, const Camera& camera) {
  static const Shader* face = FindShader("face");
  static std::vector<Item> joining;
  static std::vector<SkinnedBatch::Member> members;
  joining.clear();
  // The predicate also fills `joining`. Taking items out and adding batches at the end loses the
  // order, so CollectItems sorts afterwards.
  std::erase_if(items, [](const Item& item) {
    const bool joins =
        (!item.blended || item.material->shader == face) && SkinnedBatch::CanJoin(*item.renderer);
    if (joins) joining.push_back(item);
    return joins;
  });
  // Items can share a draw call only if all of this is equal. The renderer's own texture counts
  // for part 0 alone, as in DrawItem.
  auto surface = [](const Item& item) {
    const Texture* own = item.part == 0 ? item.renderer->texture.get() : nullptr;
    return std::tuple(item.material, own, SkinnedBatch::GroupOf(*item.renderer));
  };
  // Equal surfaces come together, the nearest first. So if a group has 3 more than kMost, the 3
  // farthest are drawn singly.
  std::ranges::sort(joining, {}, [&](auto& item) { return std::pair(surface(item), item.distance); });
  for (auto first = joining.begin(); first != joining.end();) {
    const auto end = std::find_if(first, joining.end(),
                                  [&](const Item& next) { return surface(next) != surface(*first); });
    const auto last = first + std::min<std::ptrdiff_t>(SkinnedBatch::kMost, end - first);
    members.clear();
    for (auto& item : std::span(first, last))
      members.push_back({static_cast<const SkinnedMesh*>(item.renderer), item.part});
    const auto [material, own, group] = surface(*first);
    const std::size_t key = HashWith(1, &camera, material, own, group);
    // Blended batches get the farthest distance and so come ahead of nearer blended items, which
    // are sorted from far to near.
    items.push_back({SkinnedBatch::Of(key, members), 0, first->material,
                     first->blended ? camera.farClip : first->distance, first->blended});
    items.insert(items.end(), last, end);
    first = end;
  }
}

// Returns opaque items first, then blended ones from far to near.
const std::vector<Item>& CollectItems(const Camera& camera, std::vector<Renderer*>& run) {
  static const Shader* hidden = FindShader("hidden");
  static const Material cloud("haze");
  static std::vector<Item> items;
  items.clear();
  Renderer* scenery = IsFullView(camera) ? Scenery::MergedRendererFor(camera) : nullptr;
  // Merged scenery sorts behind the nearer opaque items, so that these hide much of it; adding the
  // part's number keeps the distances apart.
  for (std::size_t part = 0; scenery && part < (*scenery->Shape())->parts.size(); ++part)
    items.push_back(
        {scenery, part, scenery->MaterialOf(part), camera.farClip + static_cast<float>(part), false});
  MergeFigures(run, ErrorLimitsOf(camera));
  if (IsFullView(camera)) MergeMovingParts(run);
  for (Renderer* renderer : run) {
    auto ball = renderer->Bounds();
    float distance = glm::dot(ball.center - camera.node->Position(), camera.node->Forward()),
          reach = ball.radius;
    auto* shape = renderer->Shape();
    // Without a shape, the whole renderer is one part and takes the shader of `cloud` for the test
    // below.
    std::size_t parts = shape ? (*shape)->parts.size() : 1;
    for (std::size_t part = 0; part < parts; ++part) {
      const Material* material = shape ? renderer->MaterialOf(part) : &cloud;
      if (!material || material->shader == hidden || (scenery && Scenery::IsMerged(*renderer, *material)))
        continue;
      bool blended =
          BlendingOf(material->shader) != Blending::None || renderer->tint.a * material->color.a < 1;
      // A floor 5 units away with a radius of 50 sorts at 55, behind a figure at 10 with a radius
      // of 1, and so is not shaded where the figure hides it.
      items.push_back({renderer, part, material, blended ? distance : distance + reach, blended});
    }
  }
  if (IsFullView(camera)) JoinSkinnedMeshes(items, camera);
  std::sort(items.begin(), items.end(), [](const Item& a, const Item& b) {
    if (a.blended != b.blended) return b.blended;
    // At equal distance, later objects are on top: glasses on a face, a rocket's sparks on its glow.
    if (a.distance == b.distance)
      return std::pair(a.renderer->Id(), a.part) < std::pair(b.renderer->Id(), b.part);
    if (a.blended) return a.distance > b.distance;
    return a.distance < b.distance;  // from near to far, so that hidden pixels are not shaded
  });
  return items;
}

// Draws consecutive meshes. The sky comes between opaque and blended items.
void DrawMeshRun(const Camera& camera, std::vector<Renderer*>& run, const FrameBlock& frame, bool withSky) {
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  static const std::vector<Clip> none;
  constexpr float kArm = 1.5f;
  const float clearance = IsFullView(camera) ? kArm : 0;
  for (auto& item : CollectItems(camera, run)) {
    // The sky must come before the first blended item, as it would paint over one that left no
    // depth. The exchange lets it be drawn once.
    if (item.blended && std::exchange(withSky, false)) DrawSky(frame);
    const DrawingParent* place = camera.layered ? item.renderer->FindDrawingParent() : nullptr;
    auto* clips = place ? place->ClipsOfContent() : nullptr;
    DrawItem(item, clips ? *clips : none, frame, clearance);
  }
  if (withSky) DrawSky(frame);
}

// Adds the widgets that the camera sees. A scene camera draws the whole scene first, then widgets.
void AddWidgets(const Camera& camera, std::vector<Entry>& entries) {
  for (Batch* batch : Batch::All()) {
    Node* node = batch->node.get();
    if (node && batch->shown && node->IsActive() && camera.Sees(node->layer) && !batch->vertices.empty() &&
        !Cover::Hides(camera, batch->order))
      entries.push_back({batch->order, entries.size(), nullptr, batch});
  }
  // `turn` decides between equals, as this sort is not stable. Renderers were added first, so
  // widgets of the same order cover them.
  std::ranges::sort(entries, {}, [](const Entry& entry) { return std::pair(entry.order, entry.turn); });
}

void BeginView(const Camera& camera, bool seesThings, FrameBlock& frame) {
  FillFrameBlock(camera, frame);
  // `seesThings` is about renderers alone: a view with nothing but widgets skips the shadows.
  if (seesThings && IsFullView(camera) && Light::Current().shadowStrength > 0) {
    Shadows::Update(camera, Light::Current(), frame);
    frame.hazeRange.w = Light::Current().shadowStrength;
  }
  // Uploaded after the last change to `frame`; the target is bound before Clear, which would
  // otherwise clear another one.
  UploadFrameBlock(frame);
  Shadows::Bind();
  BindFrame();
  Clear(camera);
}

// Draws consecutive meshes or widgets together.
void DrawInOrder(const Camera& camera, const std::vector<Entry>& entries, const FrameBlock& frame) {
  glEnable(GL_CULL_FACE);
  glFrontFace(GL_CCW);
  const bool hasSky = camera.clear == CameraClear::Sky;
  const bool beginsWithMeshes = !entries.empty() && entries[0].renderer;
  if (hasSky && !beginsWithMeshes) DrawSky(frame);

  // Counts the runs of neighbouring renderers: with renderer, renderer, batch, renderer, there are
  // 2.
  int runs = 0, run = 0;
  for (std::size_t i = 0; i < entries.size(); ++i)
    runs += entries[i].renderer && (i == 0 || entries[i - 1].batch);
  static std::vector<Renderer*> together;
  static std::vector<Batch*> batches;
  together.clear(), batches.clear();
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (Renderer* renderer = entries[i].renderer) {
      together.push_back(renderer);
      if (i + 1 < entries.size() && entries[i + 1].renderer) continue;
      // Later runs are in front of earlier ones: each has its own depth range.
      ++run;
      glEnable(GL_CULL_FACE);
      // Of 2 runs, the first gets the depths 0.5 to 1 and the second 0 to 0.5, so no clearing is
      // needed between them.
      glDepthRangef(1 - static_cast<float>(run) / static_cast<float>(runs),
                    1 - static_cast<float>(run - 1) / static_cast<float>(runs));
      DrawMeshRun(camera, together, frame, hasSky && beginsWithMeshes && run == 1);
      together.clear();
    } else {
      batches.push_back(entries[i].batch);
      if (i + 1 < entries.size() && entries[i + 1].batch) continue;
      glDisable(GL_CULL_FACE);
      glDepthMask(GL_FALSE);
      BatchPainter::Draw(batches, frame.viewProjection);
      batches.clear();
    }
  }
}

}  // namespace

void UploadFrameBlock(const FrameBlock& frame) {
  static GLuint buffer = 0;
  static unsigned generation = 0;
  // A new context knows nothing of the old one's buffers, so the name is made again.
  if (generation != Screen::ContextGeneration()) {
    glGenBuffers(1, &buffer);
    generation = Screen::ContextGeneration();
  }
  glBindBuffer(GL_UNIFORM_BUFFER, buffer);
  glBufferData(GL_UNIFORM_BUFFER, sizeof frame, &frame, GL_DYNAMIC_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, 0, buffer);
}

unsigned MeshPainter::ProgramFormOf(const Renderer& renderer) {
  if ((*renderer.Shape())->weights.empty()) return Program::Plain;
  return dynamic_cast<const SkinnedBatch*>(&renderer) ? Program::Skinned | Program::Crowded
                                                      : Program::Skinned;
}

void DrawMesh(const Renderer& renderer, const Program& program, std::uint32_t first, std::uint32_t count) {
  if (!count) return;
  Mesh& mesh = **renderer.Shape();
  MeshPainter::Bind(mesh);
  if (auto* crowd = dynamic_cast<const SkinnedBatch*>(&renderer)) {
    crowd->BindPoses(program);
  } else if (auto* skinned = dynamic_cast<const SkinnedMesh*>(&renderer); skinned && !mesh.weights.empty()) {
    // The matrices already lead to the world, so this case sets no world matrix.
    auto& pose = skinned->Pose();
    glUniform4fv(program.bones, static_cast<GLsizei>(pose.size()), &pose[0][0]);
  } else {
    // Without a node, the vertices count as being in world space.
    const Matrix world = renderer.node ? renderer.node->World() : Matrix(1);
    glUniformMatrix4fv(program.world, 1, GL_FALSE, &world[0][0]);
  }
  // OpenGL takes the start in bytes, and an index has 4: index 300 is at byte 1200.
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(count), GL_UNSIGNED_INT,
                 reinterpret_cast<const void*>(std::size_t(first) * 4));
  CountDrawCall();
}

DrawOrder ScenePainter::DrawOrderOf(const Camera& camera, const Renderer& renderer) {
  // The lowest order puts the scene before the widgets, so it forms one run.
  if (!camera.layered) return std::numeric_limits<DrawOrder>::min();
  if (renderer.order) return renderer.order;
  const DrawingParent* place = renderer.FindDrawingParent();
  return place ? place->OrderOfContent() : 0;
}

void ScenePainter::Draw(const Camera& camera, bool paints) {
  static std::vector<Entry> entries;
  entries.clear();
  for (Renderer* renderer : Renderer::All()) {
    auto* shape = renderer->Shape();
    // Having no shape at all is fine, but a shape whose mesh is not set cannot be drawn.
    if (!camera.Sees(renderer->node->layer) || (shape && !*shape) || renderer->tint.a <= 0) continue;
    auto ball = renderer->Bounds();
    if (!camera.Sees(ball.center, ball.radius) || IsCameraInside(*renderer, ball, camera)) continue;
    const DrawOrder order = DrawOrderOf(camera, *renderer);
    if (Cover::Hides(camera, order)) continue;
    // Set even without painting, so a call with `paints` off still counts for visibility.
    renderer->seenNow = true;
    entries.push_back({order, entries.size(), renderer, nullptr});
  }
  if (!paints) return;
  FrameBlock frame{};
  BeginView(camera, !entries.empty(), frame);
  AddWidgets(camera, entries);
  DrawInOrder(camera, entries, frame);
}

void ScenePainter::EndFrame() {
  ForgetUnseenFigures();
  ForgetUnseenMovingParts();
  SkinnedBatch::ForgetUnseen();
  BatchPainter::EndFrame();
  Scenery::EndFrame();
  // The steps run only after the loop, as they may enable or disable renderers and so change the
  // list. A component that is gone by its turn is skipped.
  std::vector<std::pair<Ref<Component>, bool>> changed;
  for (Renderer* renderer : Renderer::All()) {
    bool now = std::exchange(renderer->seenNow, false);
    if (std::exchange(renderer->seen, now) != now)
      for (auto* component : renderer->node->Components()) changed.emplace_back(component, now);
  }
  for (auto& [component, now] : changed)
    if (component) component->RunStep(LifeStep::OnVisible, now);
}
