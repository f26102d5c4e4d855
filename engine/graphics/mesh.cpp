/*
 * Turns meshes into `.mesh` bytes and back, and puts them into OpenGL buffers. Read takes the
 * fields in the order in which Write adds them, refuses ranges and indices that lead outside the
 * lists, and measures the mesh at the end. The painter makes a mesh's vertex array and buffers
 * when it is first bound and uses them again until the screen's context generation changes. Mesh
 * data changed after that reaches the graphics card only through Send or, for indices alone,
 * SendIndices.
 */
#include "engine/graphics/mesh.hpp"

#include <cstring>

#include "engine/base/stream.hpp"
#include "engine/graphics/gl.hpp"

static const bool reader =
    Assets::AddReader<Mesh>([](const std::string&, std::string bytes) { return Mesh::Read(bytes); });

namespace {

constexpr std::uint32_t kFormat = 0x3148534d;  // "MSH1"

// Meshes with the same shader and texture share a material, to be drawn together.
std::shared_ptr<Material> FindSharedMaterial(const std::string& shader, const std::string& picture) {
  // Weak pointers let a material go once no mesh uses it; its entry stays and is filled again on
  // the next request. As the material is shared, a change to its colour shows on all meshes that
  // hold it.
  static std::map<std::pair<std::string, std::string>, std::weak_ptr<Material>> known;
  auto& place = known[{shader, picture}];
  auto material = place.lock();
  if (material) return material;
  material = std::make_shared<Material>(shader);
  if (!picture.empty()) {
    material->texture = Assets::Find<Texture>(picture);
    // A throw here leaves the entry empty, so a later call tries again instead of getting a
    // material without its picture.
    if (!material->texture) throw std::runtime_error("there is no picture " + picture);
    // Palettes need sharp cells; faces have fine lines.
    material->texture->filter = shader == "face" ? Texture::Filter::Mipmaps : Texture::Filter::Sharp;
    material->texture->repeat = shader != "face";
  }
  place = material;
  return material;
}

}  // namespace

// After a context change the old names mean nothing, and the new context may have given the same
// numbers to other objects, which deleting them here would destroy.
Mesh::~Mesh() {
  if (!vertexArray || generation != Screen::ContextGeneration()) return;
  glDeleteVertexArrays(1, &vertexArray);
  glDeleteBuffers(3, buffers);
}

// Takes the middle of the bounding box as centre, then needs a second pass for the farthest
// vertex: points at x = 0 and x = 4 give centre 2 and radius 2. Without vertices the old values
// stay.
void Mesh::Measure() {
  if (vertices.empty()) return;
  Vector3 low = vertices[0].position, high = low;
  for (auto& vertex : vertices) low = glm::min(low, vertex.position), high = glm::max(high, vertex.position);
  center = (low + high) / 2.0f;
  radius = 0;
  for (auto& vertex : vertices) radius = std::max(radius, glm::distance(center, vertex.position));
}

// Each part needs a material. Only its shader name and texture path are kept, so a colour, mask or
// texture offset is lost. A change to the order or the types here needs the same change in Read.
std::string Mesh::Write() const {
  ByteWriter out;
  out.Add(kFormat);
  out.AddList(vertices);
  out.AddList(weights);
  out.AddList(indices);
  out.Add(static_cast<std::uint32_t>(parts.size()));
  for (auto& part : parts) {
    out.Add(part.first);
    out.Add(part.count);
    out.AddText(part.material->ShaderName());
    out.AddText(part.material->texture ? part.material->texture->path : std::string());
  }
  out.Add(static_cast<std::uint32_t>(joints.size()));
  for (auto& joint : joints) {
    out.AddText(joint.name);
    out.Add(joint.toJoint);
  }
  // `bytes` is a member, not a local variable, so without the move the whole string would be
  // copied.
  return std::move(out.bytes);
}

std::shared_ptr<Mesh> Mesh::Read(std::string_view bytes) {
  ByteReader in(bytes);
  if (in.Get<std::uint32_t>() != kFormat) throw std::runtime_error("no mesh file");
  auto mesh = std::make_shared<Mesh>();
  in.GetList(mesh->vertices);
  in.GetList(mesh->weights);
  in.GetList(mesh->indices);
  mesh->parts.resize(in.Count(16));
  for (auto& part : mesh->parts) {
    part.first = in.Get<std::uint32_t>();
    part.count = in.Get<std::uint32_t>();
    // Read into a variable first: C++ doesn't fix the order in which arguments are evaluated, so
    // two GetText calls within one call could swap shader and picture.
    std::string shader = in.GetText();
    part.material = FindSharedMaterial(shader, in.GetText());
    // Added in 64 bits, as a 32-bit sum could wrap: 0xffffffff + 2 would become 1 and pass.
    if (std::uint64_t(part.first) + part.count > mesh->indices.size())
      throw std::runtime_error("a damaged mesh");
  }
  mesh->joints.resize(in.Count(68));
  for (auto& joint : mesh->joints) {
    joint.name = in.GetText();
    joint.toJoint = in.Get<Matrix>();
  }
  // These checks wait until the joints are read, as the weights come before them. All four joint
  // slots must be valid, even those with weight 0, so a mesh with weights needs at least one
  // joint.
  bool sound = mesh->weights.empty() || mesh->weights.size() == mesh->vertices.size();
  for (auto index : mesh->indices) sound &= index < mesh->vertices.size();
  for (auto& weight : mesh->weights)
    for (auto joint : weight.joints) sound &= joint < mesh->joints.size();
  if (!sound || mesh->joints.size() > 64) throw std::runtime_error("a damaged mesh");
  mesh->Measure();
  return mesh;
}

void MeshPainter::Bind(Mesh& mesh) {
  if (mesh.vertexArray && mesh.generation == Screen::ContextGeneration())
    return glBindVertexArray(mesh.vertexArray);
  Send(mesh);
}

void MeshPainter::Send(Mesh& mesh) {
  // The exchange stores the current generation and compares the one before it. It is skipped while
  // there is no vertex array, hence the assignment below. A mesh sent again in the same context
  // keeps its names and only gets new data.
  if (!mesh.vertexArray ||
      std::exchange(mesh.generation, Screen::ContextGeneration()) != Screen::ContextGeneration()) {
    glGenVertexArrays(1, &mesh.vertexArray);
    glGenBuffers(3, mesh.buffers);
    mesh.generation = Screen::ContextGeneration();
  }
  // Bound before all else, because the vertex array records the attribute layout and the index
  // buffer that are set from here on.
  glBindVertexArray(mesh.vertexArray);
  auto send = [](GLenum kind, GLuint buffer, const auto& list) {
    glBindBuffer(kind, buffer);
    glBufferData(kind, static_cast<GLsizeiptr>(list.size() * sizeof(list[0])), list.data(), GL_STATIC_DRAW);
  };
  auto place = [](std::size_t offset) { return reinterpret_cast<const void*>(offset); };
  using Vertex = Mesh::Vertex;
  send(GL_ARRAY_BUFFER, mesh.buffers[0], mesh.vertices);
  for (unsigned i = 0; i < 4; ++i) glEnableVertexAttribArray(i);
  glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), place(offsetof(Vertex, position)));
  // Normalized signed bytes: 127 arrives as 1.0. Only three bytes are read, which leaves the
  // fourth free for attribute 6.
  glVertexAttribPointer(1, 3, GL_BYTE, GL_TRUE, sizeof(Vertex), place(offsetof(Vertex, normal)));
  glVertexAttribPointer(2, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), place(offsetof(Vertex, uv)));
  glVertexAttribPointer(3, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(Vertex), place(offsetof(Vertex, color)));
  if (!mesh.weights.empty()) {
    using Weights = Mesh::Weights;
    send(GL_ARRAY_BUFFER, mesh.buffers[1], mesh.weights);
    glEnableVertexAttribArray(4);
    glEnableVertexAttribArray(5);
    glEnableVertexAttribArray(6);
    glVertexAttribIPointer(4, 4, GL_UNSIGNED_BYTE, sizeof(Weights), place(offsetof(Weights, joints)));
    glVertexAttribPointer(5, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(Weights),
                          place(offsetof(Weights, weights)));
    glBindBuffer(GL_ARRAY_BUFFER, mesh.buffers[0]);  // attribute 6: owner in a SkinnedBatch
    glVertexAttribIPointer(6, 1, GL_UNSIGNED_BYTE, sizeof(Vertex), place(offsetof(Vertex, normal) + 3));
  }
  send(GL_ELEMENT_ARRAY_BUFFER, mesh.buffers[2], mesh.indices);
}

// Relies on Bind: the index buffer is part of the vertex array's state, so it is bound again
// without a call of its own. Vertices and weights are not sent again.
void MeshPainter::SendIndices(Mesh& mesh) {
  Bind(mesh);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(mesh.indices.size() * 4), mesh.indices.data(),
               GL_DYNAMIC_DRAW);
}
