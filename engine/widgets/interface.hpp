#pragma once
#include "engine/graphics/camera.hpp"
#include "engine/input/input.hpp"
#include "engine/widgets/widget.hpp"

// The top of an interface ("NormalUI", "TopUI"). It fits 960 x 640 layout units, y upward, into the screen;
// wider or higher screens show more at both sides.
class InterfaceRoot : public Component {
 public:
  static constexpr int kWidth = 960, kHeight = 640;
  static Vector2 Size();     // of the screen, in layout units
  static float PixelSize();  // layout units of a screen pixel
  static Maybe<InterfaceRoot> Of(const Node* node) { return node->GetInParents<InterfaceRoot>(); }
  static Rect FullRect() { return {-Size().x / 2, -Size().y / 2, Size().x, Size().y}; }
  void Wake() override;
  void Update() override;
};

// A finger or mouse button as the interface sees it. Buttons have the ids -1 (left), -2 (right) and -3
// (middle).
struct InterfaceTouch {
  int id = 0;
  Vector2 position{0}, delta{0}, moved{0};  // pixels; since the press
  Ref<Node> pressed, current;               // the object that holds it, and the one under it
  Ref<class InterfaceCamera> camera;
  Ref<class ScrollView> scrolls;  // what the drag moves
  bool isDown = false, isDrag = false;
  bool stopsList = false;  // it caught a list in its movement, and clicks nothing
};

// Turns touches into events of the objects that it sees: the front-most object with a touch box takes the
// touch, by panel depth, then widget depth. Events reach the object's components, its listener and its
// button.
class InterfaceCamera : public Component {
 public:
  Maybe<Camera> GetCamera() const { return node->Get<Camera>(); }
  int eventMask = -1;  // layers that take touches
  bool takesTouches = true;

  static Maybe<InterfaceCamera> Current();      // of the event that is being handled, else none
  static Maybe<InterfaceTouch> CurrentTouch();  // the same
  static InterfaceTouch& GetTouch(int id);      // made when missing
  static InterfaceTouch& GetMouse(int button) { return GetTouch(-1 - button); }
  static Ref<Node> Hovered();                            // the object below the mouse
  static Vector3 LastTouch();                            // in the interface's world
  static Ref<Node> TopMost(Vector2 screenPoint);         // the object that would take a touch there
  static Maybe<InterfaceCamera> For(const Node* node);   // that shows the node's layer
  static Maybe<InterfaceCamera> Find(const Node* node);  // on, above or below it

  // Events by code. A click's handlers run with that button as the current one.
  static void Click(Node* target);
  static void Press(Node* target, bool down);
  static void Drag(Node* target, Vector2 pixels);

  void Wake() override;
  void OnEnable() override;
  void OnDisable() override;
};

// Handlers on any object with a touch box: Listener::Get(node)->onClick.Set({this, &ShopWindow::OnBuy}).
class Listener : public Component {
 public:
  CallbackList<Node*> onClick;
  CallbackList<Node*, bool> onPress;    // down or up
  CallbackList<Node*, Vector2> onDrag;  // by pixels
  static Listener* Get(Node* node) {
    if (!node) throw std::runtime_error("There is no object to listen to");
    return node->GetOrAdd<Listener>();
  }

  // For scripts: Set replaces, Add appends.
  void SetClick(Callback<void(Node*)> handler) { onClick.Set(std::move(handler)); }
  void SetPress(Callback<void(Node*, bool)> handler) { onPress.Set(std::move(handler)); }
  void SetDrag(Callback<void(Node*, Vector2)> handler) { onDrag.Set(std::move(handler)); }
  void AddClick(Callback<void(Node*)> handler) { onClick.Add(std::move(handler)); }
  void OnClick() override { onClick.Run(Place("click"), node); }
  void OnPress(bool down) override { onPress.Run(Place("press"), node, down); }
  void OnDrag(Vector2 pixels) override { onDrag.Run(Place("drag"), node, pixels); }
};

// Implemented by components that want drags for themselves; all others leave them to the scroll view around.
class TakesDrags {
 public:
  virtual ~TakesDrags() = default;
};
