#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"
#include "engine/graphics/camera.hpp"

// An animated avatar in a rectangle of a window.
class WindowFigure : public LuaBehaviour {
 public:
  Ref<Node> topLeft, bottomRight;
  Vector3 place{0};  // feet, relative to the camera

  void Show(std::shared_ptr<RoleData> data, std::string clip);
  void OnDisable() override;

 private:
  Ref<Camera> camera;
};
