#include "benchmarks/bench.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/assets/assets.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/widgets.hpp"

class BenchWindow : public UIWindow {};
CLASS(BenchWindow, UIWindow);

using Qm::UIManager;

namespace {

// A window of some 300 widgets in the game's look. Its pictures and letters are loaded in advance.
struct WindowBench {
  std::shared_ptr<Qm::WindowConfig> row = std::make_shared<Qm::WindowConfig>();

  WindowBench() {
    World::Clear();
    Screen::Open(Screen::Kind::None, 960, 640);
    Assets::AddSource("bench", Assets::Folder("build/content/assets"));
    Assets::AddSource("bench window", [](std::string_view path) -> std::optional<std::string> {
      if (!path.starts_with("UI/BenchWindow")) return std::nullopt;
      std::string cards;
      for (int i = 0; i < 60; ++i)
        cards += Format(
            "<use piece='row' name='Card{0}' at='{1} {2}' width='150' height='48'>"
            "<use piece='bold' name='Name' at='0 10' text='Dancer {0}'/>"
            "<use piece='text' name='Note' at='0 -12' text='since {3}'/>"
            "<use piece='button' name='Go' at='50 0' text='Go' width='50'/></use>",
            i, i % 6 * 155 - 390, i / 6 * 52 - 240, 2000 + i);
      return "<Widget name='BenchWindow'><Panel/>" + cards + "</Widget>";
    });
    auto* root = new Node("NormalUI");
    root->Add<InterfaceRoot>();
    new Node("Camera", root);
    row->winName = "BenchWindow";
    row->isHover = true;
    WindowRowOverrides()["BenchWindow"] = row;
    Node* pictures = Assets::Load<Template>("UI/BenchWindow.tmpl")->Instantiate(root);
    World::Frame(1.0 / 30);
    pictures->SetActive(false);
    Open("0");
  }
  ~WindowBench() {
    Singletons::Clear();
    WindowRowOverrides().erase("BenchWindow");
    World::Clear();
    Assets::RemoveSource("bench window");
    Assets::RemoveSource("bench");
  }
  double Open(const std::string& templateName = {}) {
    if (!templateName.empty()) row->templateName = "BenchWindow" + templateName;
    auto start = std::chrono::steady_clock::now();
    if (!UIManager::OpenWindow("BenchWindow")) throw std::runtime_error("the window does not open");
    World::Frame(1.0 / 30);
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  }
};

// Returns the median result of 15 runs.
template <class F>
double Median(F run) {
  std::vector<double> times;
  for (int i = 0; i < 15; ++i) times.push_back(run(i));
  std::ranges::nth_element(times, times.begin() + 7);
  return times[7];
}

}  // namespace

// Measures the median time to open a window whose template
// is not loaded yet, until the end of the first frame.
BENCH(window_open, "ms") {
  WindowBench bench;
  bench.row->closeDelete = true;
  return Median([&](int i) {
    UIManager::CloseWindow("BenchWindow");
    World::Frame(1.0 / 30);
    return bench.Open(std::to_string(i));
  });
}

// Measures the median time to reopen a closed window, until the end of the first frame.
BENCH(window_reopen, "ms") {
  WindowBench bench;
  return Median([&](int) {
    UIManager::CloseWindow("BenchWindow");
    World::Frame(1.0 / 30);
    return bench.Open();
  });
}
