#pragma once
#include "engine/animation/fadeable.hpp"
#include "engine/graphics/batch.hpp"
#include "engine/graphics/mesh.hpp"

class Camera;

// What cameras draw of the 3D world. It owns its materials; where it has none, the mesh's own are drawn.
class Renderer : public Component, public Fadeable {
 public:
  std::vector<std::shared_ptr<Material>> materials;
  std::shared_ptr<Texture> texture;  // takes the place of the first material's
  DrawOrder order = 0;  // between widgets, for layered cameras; 0: the place of the widget above it
  bool castsShadow = true;
  bool fixed = false;        // scenery that stands still: its shadow is drawn once
  Vector2 textureOffset{0};  // added to the materials': a colourway of the figures' palette is (0, k / 16)
  Color tint;                // times the colours of all materials; its alpha fades the whole

  std::shared_ptr<Material> SharedMaterial() const;  // the first one
  std::shared_ptr<Material> OwnMaterial();           // a copy that only this renderer has
  void SetMaterial(std::shared_ptr<Material> material);
  std::shared_ptr<Texture> MainTexture() const;
  void SetMainTexture(std::shared_ptr<Texture> value) { texture = std::move(value); }
  const Material* MaterialOf(std::size_t part) const;

  float GetAlpha() const override { return tint.a; }
  void SetAlpha(float alpha) override { tint.a = alpha; }
  Color GetTint() const override { return tint; }
  void SetTint(Color color) override { tint = color; }

  bool IsVisible() const { return seen; }  // to any camera, in the last frame
  const DrawPlace* PlaceAbove() const;     // the widget above it

  struct Ball {
    Vector3 center{0};
    float radius = 0;
  };
  virtual const std::shared_ptr<Mesh>* Shape() const { return nullptr; }
  virtual Ball Bounds() const = 0;  // in the world

  void OnEnable() override;
  void OnDisable() override;
  static const std::vector<Renderer*>& All();  // active ones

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

// A mesh that bones move. Bones are nodes; another skeleton's may take their place, and entries may be none.
class SkinnedMesh : public Renderer {
 public:
  std::shared_ptr<Mesh> mesh;
  Ref<Node> rootBone;  // when there are no bones, they are looked for by the joints' names, from here
  std::vector<Ref<Node>> bones;  // in the order of the mesh's joints
  void Bind(Node* skeleton);     // takes all bones from there, by name

  const std::shared_ptr<Mesh>* Shape() const override { return &mesh; }
  Ball Bounds() const override;
  void Wake() override;
  // From the mesh at rest into the world, three rows a joint. Calculated once a frame.
  const std::vector<Vector4>& Pose() const;

 private:
  mutable std::vector<Vector4> pose;
  mutable std::int64_t posedIn = -1;
};

// The bone of that name below a node, at any depth: FindBone(figure, "Bip01 Head").
Node* FindBone(Node* below, std::string_view name);
