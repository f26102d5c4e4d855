// The interface without the drawing itself: what a frame costs the processor.
#include "engine/widgets/widgets.hpp"
#include "benchmarks/bench.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"

namespace {

struct Interface {
  Node *root, *camera;
  Interface() {
    World::Clear();
    Screen::Open(Screen::Kind::None);
    root = new Node("NormalUI");
    root->layer = 5;
    root->Add<InterfaceRoot>();
    camera = new Node("Camera", root);
    camera->Add<InterfaceCamera>();
    camera->Add<Panel>();
  }
  ~Interface() { World::Clear(); }
};

template <class T>
T* Make(Node* parent, Vector2 at, int width, int height) {
  auto* node = new Node("widget", parent);
  node->SetLocalPosition({at, 0});
  auto* widget = node->Add<T>();
  widget->SetSize(width, height);
  return widget;
}

double FrameMilliseconds(const std::function<void(int)>& move) {
  int frame = 0;
  for (int i = 0; i < 10; ++i) move(frame++), World::Frame(1.0 / 60);
  return SecondsOf([&] {
           for (int i = 0; i < 100; ++i) move(frame++), World::Frame(1.0 / 60);
         }) *
         1000 / 100;
}

}  // namespace

BENCH(moving_widgets, "ms") {
  Interface interface;
  std::vector<Node*> nodes;
  for (int i = 0; i < 300; ++i) {
    Vector2 at(i % 20 * 40 - 400, i / 20 * 40 - 300);
    if (i % 3)
      nodes.push_back(Make<HoleMask>(interface.camera, at, 30, 30)->node);
    else {
      auto* label = Make<Label>(interface.camera, at, 100, 20);
      label->SetText("Dancer " + std::to_string(i));
      nodes.push_back(label->node);
    }
  }
  return FrameMilliseconds([&](int frame) {
    for (auto* node : nodes)
      node->SetLocalPosition(node->LocalPosition() + Vector3(frame % 2 ? 3 : -3, 0, 0));
  });
}

BENCH(still_widgets, "ms") {
  Interface interface;
  for (int i = 0; i < 1000; ++i)
    Make<HoleMask>(interface.camera, {i % 40 * 20 - 400, i / 40 * 20 - 300}, 18, 18);
  return FrameMilliseconds([](int) {});
}

BENCH(label_layout, "ms") {
  Interface interface;
  auto* label = Make<Label>(interface.camera, {0, 0}, 600, 20);
  label->SetOverflow(Overflow::ResizeHeight);
  std::string text;
  while (Units(text) < 1000)
    text += "Come and dance with us tonight! 今晚一起来跳舞吧，[ff0000]roof terrace[-], 8 pm. ";
  text = Cut(text, 0, 1000);
  int round = 0;
  return Nanoseconds([&] { label->SetText(text + (++round % 2 ? "a" : "b")); }, 1000) / 1e6;
}

// A widget among 1,000 appears or goes in each frame.
BENCH(coming_widgets, "ms") {
  Interface interface;
  std::vector<Node*> nodes;
  for (int i = 0; i < 1000; ++i)
    nodes.push_back(Make<HoleMask>(interface.camera, {i % 40 * 20 - 400, i / 40 * 20 - 300}, 18, 18)->node);
  return FrameMilliseconds(
      [&](int frame) { nodes[static_cast<std::size_t>(frame / 2 % 1000)]->SetActive(frame % 2); });
}
