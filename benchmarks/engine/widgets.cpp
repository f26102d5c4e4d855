// Measures the interface. Only `widgets_software_frame` draws.
#include "engine/widgets/widgets.hpp"
#include "benchmarks/bench.hpp"
#include "benchmarks/drawing.hpp"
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

Image* MakePlain(Node* parent, Vector2 at, int width, int height) {
  auto* image = Make<Image>(parent, at, width, height);
  image->SetTexture(Geometry::White());
  return image;
}

// Returns the mean time of 100 frames that begin with `move`, in the fastest of 5 rounds.
double FrameMilliseconds(const std::function<void(int)>& move) {
  int frame = 0;
  for (int i = 0; i < 10; ++i) move(frame++), World::Frame(1.0 / 60);
  return SecondsOf([&] {
           for (int i = 0; i < 100; ++i) move(frame++), World::Frame(1.0 / 60);
         }) *
         1000 / 100;
}

}  // namespace

// Measures the mean frame time while 200 images and 100 labels move.
BENCH(moving_widgets, "ms") {
  Interface interface;
  std::vector<Node*> nodes;
  for (int i = 0; i < 300; ++i) {
    Vector2 at(i % 20 * 40 - 400, i / 20 * 40 - 300);
    if (i % 3)
      nodes.push_back(MakePlain(interface.camera, at, 30, 30)->node);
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

// Measures the mean frame time with 1,000 images that do not change.
BENCH(still_widgets, "ms") {
  Interface interface;
  for (int i = 0; i < 1000; ++i) MakePlain(interface.camera, {i % 40 * 20 - 400, i / 40 * 20 - 300}, 18, 18);
  return FrameMilliseconds([](int) {});
}

// Measures the mean time to set and lay out a label's text of 1,000 characters.
BENCH(label_layout, "ms") {
  Interface interface;
  auto* label = Make<Label>(interface.camera, {0, 0}, 600, 20);
  label->SetOverflow(Overflow::ResizeHeight);
  std::string text;
  while (Utf16Length(text) < 1000)
    text += "Come and dance with us tonight! 今晚一起来跳舞吧，[ff0000]roof terrace[-], 8 pm. ";
  text = Cut(text, 0, 1000);
  int round = 0;
  return Nanoseconds([&] { label->SetText(text + (++round % 2 ? "a" : "b")); }, 1000) / 1e6;
}

// Measures the mean frame time while each frame shows or hides one of 1,000 images.
BENCH(coming_widgets, "ms") {
  Interface interface;
  std::vector<Node*> nodes;
  for (int i = 0; i < 1000; ++i)
    nodes.push_back(MakePlain(interface.camera, {i % 40 * 20 - 400, i / 40 * 20 - 300}, 18, 18)->node);
  return FrameMilliseconds(
      [&](int frame) { nodes[static_cast<std::size_t>(frame / 2 % 1000)]->SetActive(frame % 2); });
}

// Measures the median frame time of 5,000 moving sprites
// and 2,000 letters in one batch, rendered in software.
BENCH(widgets_software_frame, "ms") {
  constexpr int kSprites = 5000, kSide = 16, kLines = 25, kLetters = 80;
  Interface interface;
  const SoftwareWindow window;
  Picture picture(kSide, kSide);
  std::ranges::fill(picture.pixels, 200);
  const auto texture = std::make_shared<Texture>(std::move(picture));
  std::vector<Node*> nodes;
  for (int i = 0; i < kSprites; ++i) {
    auto* image = Make<Image>(interface.camera, {i % 100 * 9 - 450, i / 100 * 12 - 300}, kSide, kSide);
    image->SetTexture(texture);
    nodes.push_back(image->node);
  }
  for (int line = 0; line < kLines; ++line) {
    auto* label = Make<Label>(interface.camera, {0, line * 24 - 300}, 940, 24);
    label->SetText(std::string(kLetters, static_cast<char>('a' + line)));
  }
  float step = 3;
  return window.FrameMilliseconds([&] {
    step = -step;
    for (auto* node : nodes) node->SetLocalPosition(node->LocalPosition() + Vector3(step, 0, 0));
    World::Frame(1.0 / 60);
  });
}

// Measures the time to process 60,000 bytes of hostile chat text. Tries unclosed
// links in a label and brackets to escape, and returns the longer time.
BENCH(hostile_markup, "ms") {
  constexpr std::size_t kBytes = 60000;
  Interface interface;
  auto* label = Make<Label>(interface.camera, {0, 0}, 600, 20);
  label->SetOverflow(Overflow::ResizeHeight);
  std::string links;
  while (links.size() < kBytes) links += "[url=";
  return 1000 * std::max(SecondsOf([&] { label->SetText(links += "a"); }),
                         SecondsOf([] { EscapeMarkup(std::string(kBytes, '[')); }));
}
