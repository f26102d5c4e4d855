#pragma once
// Internal: for sources that use OpenGL.
#include <epoxy/gl.h>

#include <span>

#include "engine/graphics/batch.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/light.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/graphics/screen.hpp"

// Camera and light for all shaders; laid out as their uniform block `Frame`.
struct FrameBlock {
  Matrix view, viewProjection;
  Matrix shadow[2];  // world to shadow map: [0] static, [1] moving objects
  Vector4 eye;
  Vector4 sun, sunFrom, above, below, edge;  // linear colours times strength; `sunFrom` is a direction
  Vector4 haze, hazeRange;                   // hazeRange: start, 1 / length, maximum, shadow strength
  Vector4 skyTop, skyMiddle, skyBottom;
};

// A shader compiled in one of its forms, on first use.
class Program {
 public:
  enum Form : unsigned {
    Plain = 0,
    Skinned = 1,
    OneClip = 2,
    ThreeClips = 4,
    Caster = 8,
    Masked = 16,
    TwoPages = 32,
    FourPages = 64,
    Crowded = 128
  };
  unsigned name = 0;
  int world = -1, surface = -1, tint = -1, texture = -1, bones = -1, firstRow = -1, clip = -1,
      clipRegion = -1, clipSoftness = -1;
  static const Program& Use(const Shader* shader, unsigned form);
};

enum class Blending { None, Mix, Add };
Blending BlendingOf(const Shader* shader);
bool CastsShadow(const Shader* shader);

Vector4 ToLinear(const Color& color);                                 // converts sRGB, for lighting
void BindTexture(int unit, const std::shared_ptr<Texture>& texture);  // binds white for null
void SetBlending(Blending blending);
std::uint64_t TextureChanges();  // counts textures created or written
void CountDrawCall();
bool HasGpu();     // false if the CPU draws the window
void BindFrame();  // binds the screen's framebuffer

// Adds values to a hash, to detect when data made of them is outdated.
template <class... Things>
std::size_t HashWith(std::size_t stamp, const Things&... things) {
  ((stamp = stamp * 1000003 + std::hash<Things>()(things)), ...);
  return stamp;
}

// Draws widget geometry and particles.
class BatchPainter {
 public:
  // Draws batches from back to front, small ones together in one draw call.
  static void Draw(std::span<Batch* const> batches, const Matrix& viewProjection);
  static void EndFrame();
  static void Prepare(const Material* material, const std::array<std::shared_ptr<Texture>, 4>& textures,
                      const std::vector<Clip>& clips, const Matrix& toWorld, const Matrix& viewProjection);
  static unsigned ProgramFormOf(const std::vector<Clip>& clips);
  static void SetClips(const Program& program, const std::vector<Clip>& clips, const Matrix& toWorld);

 private:
  static void DrawAlone(Batch& batch, const Matrix& viewProjection);
  static void DrawInRuns(const Batch& batch, const Matrix& viewProjection);
  static void DrawTogether(std::span<Batch* const> batches,
                           const std::array<std::shared_ptr<Texture>, 4>& pages,
                           const Matrix& viewProjection);
};

class MeshPainter {
 public:
  static unsigned ProgramFormOf(const Renderer& renderer);
  static void Bind(Mesh& mesh);         // uploads the mesh first if needed
  static void Send(Mesh& mesh);         // uploads the whole mesh
  static void SendIndices(Mesh& mesh);  // uploads `indices`
};

// Draws what a camera sees: renderers, and batches among or above them.
class ScenePainter {
 public:
  static void Draw(const Camera& camera, bool paints);  // if not `paints`, only marks what it sees
  static void EndFrame();                               // calls OnVisible if visibility changed
  static DrawOrder DrawOrderOf(const Camera& camera,
                               const Renderer& renderer);  // drawing order among widgets
  // A hash of everything that `camera` would draw; none while something visible moves by itself.
  static std::optional<std::size_t> HashOf(const Camera& camera);
};
