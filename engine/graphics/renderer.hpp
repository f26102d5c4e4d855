#pragma once
#include "engine/graphics/batch.hpp"
#include "engine/graphics/mesh.hpp"

class Camera;

// What cameras draw of the 3D world. It owns its materials; where it has none, the mesh's own are drawn.
class Renderer : public Component {
 public:
  std::vector<std::shared_ptr<Material>> materials;
  DrawOrder order = 0;  // between widgets, for layered cameras; 0: the place of the widget above it
  bool castsShadow = true, receivesShadow = true;
  bool fixed = false;  // scenery that stands still: its shadow is drawn once
  Color tint;          // times the colours of all materials; its alpha fades the whole

  std::shared_ptr<Material> SharedMaterial() const;  // the first one
  std::shared_ptr<Material> OwnMaterial();           // a copy that only this renderer has
  void SetMaterial(std::shared_ptr<Material> material);
  std::shared_ptr<Texture> MainTexture() const;
  void SetMainTexture(std::shared_ptr<Texture> texture);  // of its own copy of the first material

  bool IsVisible() const { return seen; }  // to any camera, in the last frame
  DrawOrder PlaceBetweenWidgets() const;

  void OnEnable() override;
  void OnDisable() override;
  static const std::vector<Renderer*>& All();  // active ones

 private:
  friend class ScenePainter;
  bool seen = false, seenNow = false;
};

class MeshRenderer : public Renderer {
 public:
  std::shared_ptr<Mesh> mesh;
};

// A mesh that bones move. Bones are nodes; another skeleton's may take their place, and entries may be none.
class SkinnedMesh : public Renderer {
 public:
  std::shared_ptr<Mesh> mesh;
  Ref<Node> rootBone;            // bones that are not set are looked for, by the mesh's joint names, below it
  std::vector<Ref<Node>> bones;  // in the order of the mesh's joints
  void Bind(Node* skeleton);     // takes all bones from there, by name
  void Wake() override;
};

// The bone of that name below a node, at any depth: FindBone(figure, "Bip01 Head").
Node* FindBone(const Node* below, std::string_view name);
