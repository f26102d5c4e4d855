#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/core/ui_names.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/widgets/widgets.hpp"

// Fits its camera's viewport to the rectangle between two objects of a window. The camera draws over all
// windows, so while a higher window covers the rectangle, it pauses and a still picture replaces it, below
// that window.
class Viewport : public Component {
 public:
  Ref<Camera> sourceCamera;
  Ref<Node> topLeft, bottomRight;
  void LateUpdate() override;
  void OnDisable() override;

 private:
  bool IsCovered(const Rect& area) const;
  void UpdateStillPicture(const Camera& shown);
  void DropStillPicture();
  int covered = 0;  // id of the camera while it is paused
  Ref<Node> still;
  std::vector<const Mesh*> kept;  // meshes shown in `still`
};

// Cameras that show a live 3D model in a rectangle of a window. The window puts the model under its camera,
// and returns the camera when it closes.
class AvatarCameras : public LuaBehaviour {
 public:
  static inline Ref<AvatarCameras> Instance;
  Ref<Node> m_CameraItem;  // camera template
  Ref<Grid> m_CameraGrid;
  Camera* AddCamera(Camera* sourceCamera, Node* topleft, Node* bottomright);
  void DelCamera(Camera* camera);
  int Count() const { return static_cast<int>(cameras.size()); }
  void Wake() override;

 private:
  std::set<int> cameras;
};

// 3D objects in front of the scene, drawn by a camera of their own; one for each window name.
class ThreeDUI : public LuaBehaviour {
 public:
  static inline Ref<ThreeDUI> Instance;
  Ref<Camera> Camera3D;
  Node* Add3DUI(UINames uiName);
  void Add3DUI(Node* go);
  void Remove3DUI(UINames uiName);
  void Wake() override;

 private:
  std::map<std::string, Ref<Node>> items;
};

// Scales up on screens narrower than 3:2.
class ThreeDUIObject : public LuaBehaviour {
 public:
  void OnEnable() override;
};

// For developers: logs where the object is on the screen.
class WorldToViewport : public LuaBehaviour {
 public:
  Ref<Camera> camera;
  void OnEnable() override;
};
