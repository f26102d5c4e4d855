// Detects that a frame would look like the previous one, which is then kept. Hashes all that widgets are
// drawn from; TextureChanges covers texts and textures that were written.
#include "engine/graphics/cover.hpp"
#include "engine/graphics/gl.hpp"
#include "engine/graphics/particles.hpp"

namespace {

// Running hash over raw bytes, in which order counts. Padding bytes have no fixed value and would
// make equal frames look different.
struct FrameHash {
  std::size_t value = 0;

  template <class T>
  void AddAll(std::span<const T> things) {
    const std::span bytes = std::as_bytes(things);
    value = HashWith(value, std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
  }
  template <class... Things>
  void Add(const Things&... things) {  // types must have no padding
    (AddAll(std::span<const Things>(&things, 1)), ...);
  }
};

// Adds the fields rather than the material's address, so a material edited in place changes the
// hash. Textures count by address only.
void AddMaterial(FrameHash& stamp, const Material& m) {
  stamp.Add(m.shader, m.texture.get(), m.mask.get(), m.textureScale, m.textureOffset, m.color);
}

void AddBatch(FrameHash& stamp, const Batch& batch) {
  stamp.AddAll(std::span<const PaintVertex>(batch.vertices));
  stamp.AddAll(std::span<const std::uint32_t>(batch.indices));
  // Vertices are in the node's space, so a widget that only moves shows up through its matrix.
  stamp.Add(batch.order, batch.node->World(), batch.depthTest);
  for (auto& texture : batch.textures) stamp.Add(texture.get());
  if (batch.material) AddMaterial(stamp, *batch.material);
  for (auto& clip : batch.clips) {
    stamp.Add(clip.region, clip.softness);
    // A clip region can move while the batch stands still, for instance when its space belongs to
    // another node.
    if (clip.space) stamp.Add(clip.space->World());
  }
}

// True for any visible renderer, except a particle system without particles.
bool MayMoveInView(const Renderer& renderer, const Camera& camera) {
  if (!camera.Sees(renderer.node->layer)) return false;
  auto* particles = dynamic_cast<const ParticleSystem*>(&renderer);
  if (particles && !particles->Count()) return false;
  const auto ball = renderer.Bounds();
  return camera.Sees(ball.center, ball.radius) &&
         !Cover::Hides(camera, ScenePainter::DrawOrderOf(camera, renderer));
}

}  // namespace

// Returns nothing if any renderer may be in view, as its motion is not hashed; such a frame has to
// be drawn. Otherwise equal values in two frames mean that the picture can be kept.
std::optional<std::size_t> ScenePainter::HashOf(const Camera& camera) {
  if (std::ranges::any_of(Renderer::All(), [&](auto* one) { return MayMoveInView(*one, camera); })) return {};
  FrameHash stamp;
  stamp.Add(camera.View(), camera.Projection(), camera.PixelRect(), camera.clear, camera.background);
  // Sky colours count only when the sky is drawn, so a change of light does not redraw a plain
  // background.
  if (camera.clear == CameraClear::Sky) {
    const Light& light = Light::Current();
    stamp.Add(light.skyTop, light.skyMiddle, light.skyBottom, Light::Any());
  }
  // Batches that are hidden, inactive, off the camera's layers or covered are left out, so changes
  // in them cost no redraw. When one appears or vanishes, its data enters or leaves the hash.
  for (const Batch* batch : Batch::All()) {
    const Node* node = batch->node.get();
    if (node && batch->shown && node->IsActive() && camera.Sees(node->layer) &&
        !Cover::Hides(camera, batch->order))
      AddBatch(stamp, *batch);
  }
  return stamp.value;
}
