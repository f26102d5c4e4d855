#pragma once
#include "engine/common.hpp"
#include "engine/graphics/material.hpp"

// The place of something between the widgets: lower is further back. Panels put their depth into the upper
// half and count their batches in the lower.
using DrawOrder = std::int64_t;

// A region of some node's plane outside which nothing is drawn, soft towards its edges.
struct Clip {
  Ref<Node> space;
  Rect region;
  Vector2 softness{0};
};

// Flat geometry: widgets and particles.
struct PaintVertex {
  Vector3 position{0};
  Vector2 uv{0};                     // from the picture's upper left corner
  std::uint32_t color = 0xffffffff;  // red in the lowest byte
  std::uint32_t page = 0;            // which of the textures
  Vector2 maskUv{0};                 // for materials with a mask
};

// Its place on the graphics card.
class PaintBuffer {
 public:
  PaintBuffer() = default;
  PaintBuffer(const PaintBuffer&) = delete;
  ~PaintBuffer();
  bool Lost() const;
  void Send(const std::vector<PaintVertex>& vertices, const std::vector<std::uint32_t>& indices);
  void Draw() const;

 private:
  unsigned array = 0, buffers[2] = {0, 0}, generation = 0;
  int count = 0;
};

// Widget geometry that goes to the graphics card in one call, and stays there until it changes. It is drawn,
// while it exists and its node is active, by the cameras that see the node's layer.
class Batch {
 public:
  using Vertex = PaintVertex;  // positions in the node's space

  explicit Batch(Node* node);
  ~Batch();
  Batch(const Batch&) = delete;

  Ref<Node> node;
  DrawOrder order = 0;
  bool shown = true;
  std::vector<Vertex> vertices;
  std::vector<std::uint32_t> indices;  // triangles; when empty, each four vertices are a quad, going round
  std::array<std::shared_ptr<Texture>, 4> textures;  // so that atlas and glyphs need no two calls
  std::shared_ptr<Material> material;                // none: plain widgets. Its texture, when set, is page 0
  std::vector<Clip> clips;                           // up to three
  bool depthTest = false;                            // hidden by nearer things of the 3D scene
  void Changed() { changed = true; }                 // after writing vertices or indices

  static const std::vector<Batch*>& All();

 private:
  friend class BatchPainter;
  bool changed = true;
  PaintBuffer buffer;
};

// Implemented by the widget (or panel) component that gives the meshes and particles below it their place.
class DrawPlace {
 public:
  virtual ~DrawPlace() = default;
  virtual DrawOrder OrderOfContent() const = 0;
  virtual const std::vector<Clip>* ClipsOfContent() const { return nullptr; }
};
