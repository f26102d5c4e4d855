#pragma once
// Small components that animate effects and stages. Templates and scenes set their fields.
#include "client/core/lua_behaviour.hpp"
#include "engine/graphics/renderer.hpp"

// Tints its node's material, tiles and scrolls the texture, and may destroy the node after `life`.
class VexaMaterial : public Component {
 public:
  float life = 0;  // seconds; 0: forever
  Color _TintColor{0.5f, 0.5f, 0.5f, 0.5f};
  Curve alphaCurve{{{0, 1}, {2, 1}}};  // over game time
  Vector2 UVTile{1}, UVSpeed{0};
  Ref<Renderer> myRender;
  Ref<Node> myTransform;

  void VexaDelete();
  void Start() override;
  void Update() override;
};

// Puts a spot of light where the ray from a lamp through its target hits something.
class LightProjector : public Component {
 public:
  Ref<Node> m_Pfb, m_From, m_To;  // the spot, the lamp, the target
  Vector3 m_DefaultSize{1};
  float m_DefaultLength = 1;

  void Start() override;
  void Update() override;
};

// Scrolls its node's texture while a camera sees it.
class ScrollingPicture : public Component {
 public:
  void Update() override;
  void OnVisible(bool visible) override { SetEnabled(visible); }

 private:
  virtual Vector2 Speed() const = 0;  // textures a second
};

class uv_donghua : public ScrollingPicture {
 public:
  float Offset = 0;

 private:
  Vector2 Speed() const override { return {Offset, 0}; }
};

class uv_donghua1 : public ScrollingPicture {
 public:
  float Offsetx = 0, Offsety = 0;

 private:
  Vector2 Speed() const override { return {Offsetx, Offsety}; }
};

// Keeps a material for each shader during the whole run; scripts can find it by the shader's name.
class RetainShader : public LuaBehaviour {
 public:
  std::vector<std::string> shaders;
  static inline bool flag = true;
  static inline std::map<std::string, std::shared_ptr<Material>> mShadersDic;

  void Wake() override;
};
