#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/grid.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/sprite.hpp"

class BoxCollider;

// Popup menu beside the finger. Opened with [position, list of MenuButton] and optionally a value for the
// callbacks.
class PopupMenuWindow : public UIWindow {
 public:
  static int getslotid();  // number of the latest opening, to tell menus apart
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;

 private:
  void OnButton(Node* button);
  void OnTapOutside(Node*);
  void OnPressOutside(Node*, bool);
  void Place(Vector2 finger);
  Ref<Sprite> _background;
  Ref<Grid> _grid;
  Ref<Node> _buttonPfb;
  std::vector<Ref<Node>> _buttons;
  std::vector<MenuButton> _btns;
  Value _callBackParam;
  int _bgHeight = 0;
  Vector2 screen{0};  // screen size when the menu was placed
  static int g_id;
};

// A panel shown at a position until the next tap anywhere.
class Popup : public LuaBehaviour {
 public:
  void Show(Vector2 location);  // in pixels
  void Hide();
  void OnClick() override { Hide(); }
};

// Taps outside `_tiles` act as the panel's close button.
class SpaceEdgeClose : public LuaBehaviour {
 public:
  std::vector<Ref<Widget>> _tiles;
  Ref<Button> _closebtn;
  void Start() override;

 private:
  void OnTap(Node*);
};

// Hides its object some seconds after it was shown, then sends it and its parents "AutoHide".
class AutoHide : public LuaBehaviour {
 public:
  int showTime = 3, mTime = 0;
  void OnEnable() override;
  void ResetTime();

 private:
  Routine Count();
};

// Rotates its object while it is active, by the same angle per thirtieth of a second.
class AutoRotate : public LuaBehaviour {
 public:
  float duration = 1;
  Vector3 axis{0, 0, 1};
  void Update() override;
};

// Holds the camera that sees an object's touch box; set in templates.
class BoxColliderToViewport : public LuaBehaviour {
 public:
  Ref<Camera> camera;
};
