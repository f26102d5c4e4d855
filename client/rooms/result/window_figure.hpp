#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"
#include "engine/graphics/camera.hpp"

// An avatar that acts in a rectangle of a window. Its camera draws over all windows, so it steps aside for
// those that open later.
class WindowFigure : public LuaBehaviour {
 public:
  Ref<Node> topLeft, bottomRight;
  Vector3 place{0};  // of its feet, before the camera

  void Show(std::shared_ptr<RoleData> data, std::string clip);
  void LateUpdate() override;
  void OnDisable() override;

 private:
  Ref<Camera> camera;
  std::vector<std::string> windowsBelow;
};
