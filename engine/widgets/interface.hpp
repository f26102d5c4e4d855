#pragma once
#include "engine/graphics/camera.hpp"
#include "engine/input/input.hpp"
#include "engine/widgets/widget.hpp"

// Root of an interface ("NormalUI", "TopUI"). Scales 960 x 640 layout units, y up, to fit the screen; wider
// or taller screens show more on both sides.
class InterfaceRoot : public Component {
 public:
  static constexpr int kWidth = 960, kHeight = 640;
  static Vector2 Size();     // the screen's size in layout units
  static float PixelSize();  // layout units per screen pixel
  static Maybe<InterfaceRoot> Of(const Node* node) { return node->GetInParents<InterfaceRoot>(); }
  static Rect FullRect() { return {-Size().x / 2, -Size().y / 2, Size().x, Size().y}; }
  void Wake() override;
  void Update() override;
};

// A finger or mouse button as the interface sees it. Buttons have the ids -1 (left), -2 (right) and -3
// (middle).
struct InterfaceTouch {
  int id = 0;
  Vector2 position{0}, delta{0}, moved{0};  // pixels; `moved`: total
  Ref<Node> pressed, current;               // the object pressed, and the one now under it
  Ref<class InterfaceCamera> camera;
  Ref<class ScrollView> scrolls;  // list being dragged
  bool isDown = false, isDrag = false;
  bool stopsList = false;  // stopped a scrolling list, so it does not click
};

// Turns touches into events: the front-most object with a touch box takes each one, by panel depth, then
// widget depth. All components of the object receive it.
class InterfaceCamera : public Component {
 public:
  Maybe<Camera> GetCamera() const { return node->Get<Camera>(); }
  int eventMask = -1;  // layers that take touches
  bool takesTouches = true;

  static Maybe<InterfaceCamera> Current();      // camera of the current event, else none
  static Maybe<InterfaceTouch> CurrentTouch();  // touch of the current event, else none
  static InterfaceTouch& GetTouch(int id);      // created on demand
  static InterfaceTouch& GetMouse(int button) { return GetTouch(-1 - button); }
  static Ref<Node> Hovered();                            // the object below the mouse
  static Vector3 LastTouch();                            // in world space
  static Ref<Node> TopMost(Vector2 screenPoint);         // the object that would take a touch at this point
  static Maybe<InterfaceCamera> For(const Node* node);   // the camera that shows the node's layer
  static Maybe<InterfaceCamera> Find(const Node* node);  // on `node`, above or below it

  // Simulated events. Button::Current() is set as in a real click.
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
  CallbackList<Node*, bool> onPress;    // true when pressed, false when released
  CallbackList<Node*, Vector2> onDrag;  // movement in pixels
  static Listener* Get(Node* node) {
    if (!node) throw std::runtime_error("There is no object to listen to");
    return node->GetOrAdd<Listener>();
  }

  // Set replaces the handlers, Add appends one.
  void SetClick(Callback<void(Node*)> handler) { onClick.Set(std::move(handler)); }
  void SetPress(Callback<void(Node*, bool)> handler) { onPress.Set(std::move(handler)); }
  void SetDrag(Callback<void(Node*, Vector2)> handler) { onDrag.Set(std::move(handler)); }
  void AddClick(Callback<void(Node*)> handler) { onClick.Add(std::move(handler)); }
  void OnClick() override { onClick.Run(StepName("click"), node); }
  void OnPress(bool down) override { onPress.Run(StepName("press"), node, down); }
  void OnDrag(Vector2 pixels) override { onDrag.Run(StepName("drag"), node, pixels); }
};

// Implemented by components that handle drags. If an object has none, nor a Listener with onDrag, the
// enclosing scroll view gets them.
class DragReceiver {
 public:
  virtual ~DragReceiver() = default;
};
