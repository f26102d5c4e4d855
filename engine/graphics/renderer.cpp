/*
 * Answers what the painter asks of a drawable object: whether it is active, which material and
 * texture a part takes, which ball encloses it, and how its bones stand. Enabled renderers enter
 * one shared list and leave it when disabled. Materials set on a renderer come before those of its
 * mesh. A skinned mesh finds its bones by joint name in Bind, which Wake calls if none are set;
 * Pose then turns them into matrices, once a frame.
 */
#include "engine/graphics/renderer.hpp"

#include "engine/graphics/gl.hpp"

CLASS(Renderer, Component);
FIELDS(Renderer, materials, texture, order, castsShadow, fixed, textureOffset, tint);
METHODS(Renderer, SharedMaterial, OwnMaterial, SetMaterial, MainTexture, SetMainTexture, IsVisible);
MAY_BE_NONE(Renderer, SetMainTexture, 1);
MAY_BE_NONE(Renderer, SetMaterial, 1);
CLASS(MeshRenderer, Renderer);
FIELDS(MeshRenderer, mesh);
CLASS(SkinnedMesh, Renderer);
FIELDS(SkinnedMesh, mesh, rootBone, bones);
METHODS(SkinnedMesh, Bind);

namespace {

std::vector<Renderer*>& Renderers() {
  static std::vector<Renderer*> renderers;
  return renderers;
}

float LargestScale(const Matrix& m) {
  float largest = 0;
  for (int i = 0; i < 3; ++i) largest = std::max(largest, glm::dot(Vector3(m[i]), Vector3(m[i])));
  return std::sqrt(largest);
}

}  // namespace

void Renderer::OnEnable() { Renderers().push_back(this); }
void Renderer::OnDisable() {
  std::erase(Renderers(), this);
  // Only components that were told of being seen are told of the end. The loop runs over a copy,
  // as a step may change the node's components.
  if (std::exchange(seen, false))
    for (auto* component : std::vector(node->Components())) component->RunStep(LifeStep::OnVisible, false);
}
const std::vector<Renderer*>& Renderer::All() { return Renderers(); }

std::shared_ptr<Material> Renderer::SharedMaterial() const {
  if (!materials.empty() && materials[0]) return materials[0];
  auto* shape = Shape();
  return shape && *shape && !(*shape)->parts.empty() ? (*shape)->parts[0].material : nullptr;
}

std::shared_ptr<Material> Renderer::OwnMaterial() {
  if (!ownsMaterial) {
    auto shared = SharedMaterial();
    // SetMaterial clears `ownsMaterial`, so the flag is set after it. Later calls return the same
    // copy.
    SetMaterial(shared ? shared->Copy() : std::make_shared<Material>());
    ownsMaterial = true;
  }
  return materials[0];
}

// Null is allowed: the lookups then fall back to the mesh's material.
void Renderer::SetMaterial(std::shared_ptr<Material> material) {
  if (materials.empty()) materials.emplace_back();
  materials[0] = std::move(material);
  ownsMaterial = false;
}

std::shared_ptr<Texture> Renderer::MainTexture() const {
  if (texture) return texture;
  auto material = SharedMaterial();
  return material ? material->texture : nullptr;
}

const Material* Renderer::MaterialOf(std::size_t part) const {
  if (part < materials.size() && materials[part]) return materials[part].get();
  auto* shape = Shape();
  return shape && *shape ? (*shape)->parts.at(part).material.get() : nullptr;
}

const DrawingParent* Renderer::FindDrawingParent() const { return node->GetInParents<DrawingParent>(); }

Renderer::Ball MeshRenderer::Bounds() const {
  if (!mesh) return {node->Position(), 0};
  const Matrix& world = node->World();
  // The largest of the three scales is used, so that uneven scaling does not shrink the ball below
  // the mesh.
  return {Vector3(world * Vector4(mesh->center, 1)), mesh->radius * LargestScale(world)};
}

Node* FindBone(Node* below, std::string_view name) {
  if (!below || below->name == name) return below;
  for (auto* child : below->Children())
    if (Node* found = FindBone(child, name)) return found;
  return nullptr;
}

void SkinnedMesh::Bind(Node* skeleton) {
  bones.clear();
  rootBone = nullptr;
  // Makes Pose calculate anew even if it already ran in this frame.
  posedIn = -1;
  if (!mesh || !skeleton) return;
  std::unordered_map<std::string_view, Node*> named;
  // emplace keeps the first of several bones with the same name.
  skeleton->Visit([&](const Node& bone) { named.emplace(bone.name, const_cast<Node*>(&bone)); });
  for (auto& joint : mesh->joints) {
    auto found = named.find(joint.name);
    // A missing bone leaves a null, so that index i still means joint i.
    bones.push_back(found == named.end() ? nullptr : found->second);
  }
  if (!bones.empty()) rootBone = bones[0];
}

void SkinnedMesh::Wake() {
  if (!bones.empty() || !mesh || mesh->joints.empty()) return;
  if (rootBone) return Bind(rootBone.get());
  // Climbs from this node to the nearest ancestor that has the first joint below it, so the
  // skeleton may be a sibling.
  for (Node* above = node; above; above = above->Parent())
    if (FindBone(above, mesh->joints[0].name)) return Bind(above);
}

Renderer::Ball SkinnedMesh::Bounds() const {
  if (!mesh) return {node->Position(), 0};
  // Centred on the second joint, the hips, as the first one stays on the floor in a jump. The sphere contains
  // the whole figure, so that all its parts appear together.
  if (Node* hips = bones.size() > 1 ? bones[1].get() : nullptr) {
    const Matrix& world = hips->World();
    float height = std::abs(mesh->joints[1].toJoint[3].y);
    return {hips->Position(), std::max(mesh->radius, 2.4f * height) * LargestScale(world)};
  }
  Node* bone = bones.empty() ? node : bones[0].get();
  const Matrix& world = (bone ? bone : node)->World();
  return {Vector3(world * Vector4(mesh->center, 1)), mesh->radius * 1.4f * LargestScale(world)};
}

const std::vector<Vector4>& SkinnedMesh::Pose() const {
  // Bones moved after the first call in a frame show in the next one.
  if (posedIn == Time::Frames() || !mesh) return pose;
  posedIn = Time::Frames();
  pose.resize(mesh->joints.size() * 3);
  for (std::size_t i = 0; i < mesh->joints.size(); ++i) {
    Node* bone = i < bones.size() ? bones[i].get() : nullptr;
    const Matrix &rest = mesh->joints[i].toJoint, &world = bone ? bone->World() : node->World();
    Vector4* rows = &pose[i * 3];
    // A part of the mesh without a bone stays in its rest pose.
    Matrix m = bone ? world * rest : world;
    // glm stores columns, so each row is gathered across them. The fourth would be 0, 0, 0, 1 and
    // is left out.
    for (int row = 0; row < 3; ++row) rows[row] = {m[0][row], m[1][row], m[2][row], m[3][row]};
  }
  return pose;
}
