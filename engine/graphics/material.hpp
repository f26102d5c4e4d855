#pragma once
#include "engine/common.hpp"
#include "engine/graphics/texture.hpp"

class Shader;  // a program for the graphics card, found by name and compared by address

// How a surface is drawn: a shader with its textures and a colour.
class Material : public Asset {
 public:
  // Scenes: "paint" lit; "brass" with a highlight; "avatar" with a rim light; "face" the same, transparent;
  // "glow" unlit; "haze" blended; "add" additive; "hidden" never drawn. Interface: "widget", "widget_mask"
  // times the alpha of a second picture, "widget_grey", "widget_add".
  explicit Material(std::string_view shader = "paint");
  static std::shared_ptr<Material> Load(std::string_view path) { return Assets::Load<Material>(path); }
  std::shared_ptr<Material> Copy() const { return std::make_shared<Material>(*this); }

  const Shader* shader;
  void SetShader(std::string_view name);
  std::string_view ShaderName() const;

  std::shared_ptr<Texture> texture;  // main texture
  Vector2 textureScale{1}, textureOffset{0};
  Color color;

  void SetTexture(std::string_view property,
                  std::shared_ptr<Texture> value);  // `property`: "_MainTex", "_Mask" or "_AlphaTex"
  std::shared_ptr<Texture> GetTexture(std::string_view property) const;
  void SetColor(std::string_view property, Color value);  // `property`: "_Color" or "_TintColor"
  Color GetColor(std::string_view property) const;

  std::shared_ptr<Texture> mask;  // only its alpha is used
};

// Returns null for an unknown name.
const Shader* FindShader(std::string_view name);
