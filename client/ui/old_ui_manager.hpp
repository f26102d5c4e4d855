#pragma once
#include "client/core/lua_object_base.hpp"
#include "client/core/ui_names.hpp"
#include "engine/widgets/interface.hpp"

// The predecessor of the window manager, kept for scripts. Shows one screen group at a time under "NormalUI",
// and the group's companion, if any, under "BottomUI".
namespace Old {

class UIManager : public LuaObjectBase {
 public:
  static UIManager& Instance();

  // `data`, if any, is [component class, method, argument]: called on the new group.
  void ChangeGroup(UINames group, Value data = {});
  void Show(UINames group, Value data);
  Vector3 GetViewPosition(Node* object);  // 0 to 1 across the view, and the distance
  Vector3 GetViewPosition(Vector3 position);
  Vector3 GetScreenPosition(Node* object);
  bool Penetration() const { return !InterfaceCamera::Current(); }  // true while no widget handles a touch
  Vector2 Scale() const { return scale; }                           // screen size / 960 x 640
  Maybe<InterfaceRoot> Root() const { return root.get(); }
  Maybe<InterfaceCamera> Camera() const { return camera.get(); }
  Maybe<InterfaceCamera> BottomCamera() const { return bottomCamera.get(); }
  UINames Current() const { return current; }
  Maybe<Node> BottomRoot() const { return bottom.get(); }

 private:
  UIManager();
  Node* Load(const std::string& path, Node* parent);  // throws when there is no such template
  Ref<Node> normal, bottom, node, bottomNode;
  Ref<InterfaceRoot> root;
  Ref<InterfaceCamera> camera, bottomCamera;
  Vector2 scale{1};
  UINames current{}, previous{};
};

}  // namespace Old
