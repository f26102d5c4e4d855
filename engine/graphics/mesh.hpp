#pragma once
#include "engine/common.hpp"
#include "engine/graphics/material.hpp"

// Triangles with their materials, and joints if skinned. The build makes `.mesh` files from glTF models. A
// mesh must not change once it was drawn, unless MeshPainter sends it again.
class Mesh : public Asset {
 public:
  struct Vertex {
    Vector3 position{0};
    std::int8_t normal[4] = {0, 0, 127, 0};
    Vector2 uv{0};
    std::uint32_t color = 0xffffffff;  // red in the lowest byte
  };
  struct Weights {
    std::uint8_t joints[4] = {0, 0, 0, 0}, weights[4] = {255, 0, 0, 0};
  };
  struct Part {
    std::uint32_t first = 0, count = 0;  // range in `indices`
    std::shared_ptr<Material> material;
  };
  struct Joint {
    std::string name;
    Matrix toJoint{1};  // inverse bind matrix
  };
  std::vector<Vertex> vertices;
  std::vector<Weights> weights;  // only for skinned meshes
  std::vector<std::uint32_t> indices;
  std::vector<Part> parts;
  std::vector<Joint> joints;
  Vector3 center{0};  // centre of the bounding sphere
  float radius = 0;

  ~Mesh() override;
  void Measure();  // sets `center` and `radius` from the vertices
  static std::shared_ptr<Mesh> Read(std::string_view bytes);
  std::string Write() const;  // returns a `.mesh` file; materials by shader and texture

 private:
  friend class MeshPainter;
  unsigned vertexArray = 0, buffers[3] = {0, 0, 0}, generation = 0;
};
