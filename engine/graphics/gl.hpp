#pragma once
// For the sources that talk to the graphics card.
#include <epoxy/gl.h>

#include <span>

#include "engine/graphics/batch.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/light.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/graphics/screen.hpp"

// What every shader knows of the camera and its light; laid out as the block of the same name there.
struct FrameBlock {
  Matrix view, viewProjection;
  Matrix shadow[2];  // world to shadow map: scenery, and what moves
  Vector4 eye;
  Vector4 sun, sunFrom, above, below, edge;  // linear colours times strength
  Vector4 haze, hazeRange;                   // from, 1 / length, most, shadow strength
  Vector4 skyTop, skyMiddle, skyBottom;
};

// A program for one shader in one of its forms, compiled when it is first used.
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

Vector4 Linear(const Color& color);                                   // for lighting
void BindTexture(int unit, const std::shared_ptr<Texture>& texture);  // white for none
void SetBlending(Blending blending);
std::uint64_t TextureChanges();  // how often one has been made or written, so far
void CountDrawCall();
bool HasCard();    // or the processor draws the window
void BindFrame();  // what the screen's picture is drawn into

// A number that changes with any of the things: what was made of them is then made anew.
template <class... Things>
std::size_t Stamped(std::size_t stamp, const Things&... things) {
  ((stamp = stamp * 1000003 + std::hash<Things>()(things)), ...);
  return stamp;
}

// Draws widget geometry and particles.
class BatchPainter {
 public:
  // From back to front. Small ones go to the card together.
  static void Draw(std::span<Batch* const> batches, const Matrix& viewProjection);
  static void EndFrame();
  static void Prepare(const Material* material, const std::array<std::shared_ptr<Texture>, 4>& textures,
                      const std::vector<Clip>& clips, const Matrix& toWorld, const Matrix& viewProjection);
  static unsigned FormOf(const std::vector<Clip>& clips);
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
  static unsigned FormOf(const Renderer& renderer);
  static void Bind(Mesh& mesh);         // sends it first when the card does not have it
  static void Send(Mesh& mesh);         // after all of it has changed
  static void SendIndices(Mesh& mesh);  // after they have changed
};

// Draws what a camera sees: renderers, and batches among or above them.
class ScenePainter {
 public:
  static void Draw(const Camera& camera, bool paints);  // or only notes whom it sees
  static void EndFrame();                               // tells renderers whether they were seen
  static DrawOrder OrderOf(const Camera& camera, const Renderer& renderer);  // among widgets
  // A number that changes with anything that it would draw; none while something there moves by itself.
  static std::optional<std::size_t> StampOf(const Camera& camera);
};
