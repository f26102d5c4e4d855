#pragma once
#include "engine/common.hpp"
#include "engine/graphics/material.hpp"

// Drawing order among the widgets: lower is further back. Panels put their rank into the upper half and count
// their batches in the lower.
using DrawOrder = std::int64_t;

// A clip rectangle in the plane of a node. Its edges may be soft.
struct Clip {
  Ref<Node> space;
  Rect region;
  Vector2 softness{0};
};

// A vertex of widgets and particles.
struct PaintVertex {
  Vector3 position{0};
  Vector2 uv{0};                     // from the picture's upper left corner
  std::uint32_t color = 0xffffffff;  // red in the lowest byte
  std::uint32_t page = 0;            // index of the texture
  Vector2 maskUv{0};                 // for materials with a mask
};

// PaintVertex data on the GPU.
class PaintBuffer {
 public:
  PaintBuffer() = default;
  PaintBuffer(const PaintBuffer&) = delete;
  ~PaintBuffer();
  bool IsLost() const;
  void Send(const std::vector<PaintVertex>& vertices, const std::vector<std::uint32_t>& indices);
  void Draw() const;

 private:
  unsigned array = 0, buffers[2] = {0, 0}, generation = 0;
  int count = 0;
};

// Widget geometry that is drawn together, and mostly kept on the graphics card until it changes. Cameras that
// see its node's layer draw it while the node is active.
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
  std::vector<std::uint32_t> indices;                // triangles; if empty, each four vertices are a quad
  std::array<std::shared_ptr<Texture>, 4> textures;  // several, so that atlas and glyphs share a draw call
  std::shared_ptr<Material> material;                // null for plain widgets; its texture, if set, is page 0
  std::vector<Clip> clips;                           // up to three
  bool depthTest = false;                            // hidden by nearer 3D objects
  void MarkChanged() { changed = true; }             // call it after writing vertices or indices

  static const std::vector<Batch*>& All();

 private:
  friend class BatchPainter;
  bool changed = true;
  PaintBuffer buffer;
};

// Implemented by widgets and panels, to set the drawing order of meshes and particles below them.
class DrawingParent {
 public:
  virtual ~DrawingParent() = default;
  virtual DrawOrder OrderOfContent() const = 0;
  virtual const std::vector<Clip>* ClipsOfContent() const { return nullptr; }
};
