#pragma once
#include "engine/animation/fadeable.hpp"
#include "engine/graphics/batch.hpp"
#include "engine/graphics/mesh.hpp"

class Camera;

// Anything that cameras draw in the 3D world. Without own materials, those of the mesh are used.
class Renderer : public Component, public Fadeable {
 public:
  std::vector<std::shared_ptr<Material>> materials;
  std::shared_ptr<Texture> texture;  // replaces the first material's texture
  DrawOrder order = 0;               // between widgets, for layered cameras; 0: order of the parent widget
  bool castsShadow = true;
  bool fixed = false;        // static scenery: its shadow is drawn once
  Vector2 textureOffset{0};  // added to the materials'; figures use (0, k / 16) for colour variant k
  Color tint;                // multiplies all materials' colours; its alpha fades the whole renderer

  std::shared_ptr<Material> SharedMaterial() const;  // first material
  std::shared_ptr<Material> OwnMaterial();           // a copy for this renderer only
  void SetMaterial(std::shared_ptr<Material> material);
  std::shared_ptr<Texture> MainTexture() const;
  void SetMainTexture(std::shared_ptr<Texture> value) { texture = std::move(value); }
  const Material* MaterialOf(std::size_t part) const;

  float GetAlpha() const override { return tint.a; }
  void SetAlpha(float alpha) override { tint.a = alpha; }
  Color GetTint() const override { return tint; }
  void SetTint(Color color) override { tint = color; }

  bool IsVisible() const { return seen; }          // true if any camera saw it in the previous frame
  const DrawingParent* FindDrawingParent() const;  // the widget or panel above this node

  struct Ball {
    Vector3 center{0};
    float radius = 0;
  };
  virtual const std::shared_ptr<Mesh>* Shape() const { return nullptr; }
  virtual Ball Bounds() const = 0;  // world space

  void OnEnable() override;
  void OnDisable() override;
  static const std::vector<Renderer*>& All();  // active renderers

 private:
  friend class ScenePainter;
  bool seen = false, seenNow = false, ownsMaterial = false;
};

class MeshRenderer : public Renderer {
 public:
  std::shared_ptr<Mesh> mesh;
  const std::shared_ptr<Mesh>* Shape() const override { return &mesh; }
  Ball Bounds() const override;
};

// A mesh animated by bones, which are nodes. Bones may belong to another skeleton, or be null.
class SkinnedMesh : public Renderer {
 public:
  std::shared_ptr<Mesh> mesh;
  Ref<Node> rootBone;            // without `bones`, finds them by joint name below this node
  std::vector<Ref<Node>> bones;  // in the order of the mesh's joints
  void Bind(Node* skeleton);     // finds all bones below `skeleton`, by name

  const std::shared_ptr<Mesh>* Shape() const override { return &mesh; }
  Ball Bounds() const override;
  void Wake() override;
  // Skinning matrices, bind pose to world, three rows a joint. Calculated once a frame.
  const std::vector<Vector4>& Pose() const;

 private:
  mutable std::vector<Vector4> pose;
  mutable std::int64_t posedIn = -1;
};

// The bone of that name below a node, at any depth: FindBone(figure, "Bip01 Head").
Node* FindBone(Node* below, std::string_view name);
