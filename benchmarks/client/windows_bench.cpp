#include "benchmarks/bench.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/widgets.hpp"

namespace {

class RankCell : public TableView::ElementBase {
 public:
  Ref<Label> name, score;
  void setObject(Node* o) override {
    ElementBase::setObject(o);
    name = o->Find("name")->Get<Label>();
    score = o->Find("score")->Get<Label>();
  }
  void update() override {
    name->SetText("Dancer " + std::to_string(slot));
    score->SetText(std::to_string(1'000'000 - slot * 37));
  }
};

template <class T>
T* Make(Node* parent, std::string name, Vector2 at, int width, int height) {
  auto* node = new Node(std::move(name), parent);
  node->SetLocalPosition({at, 0});
  auto* widget = node->Add<T>();
  widget->SetSize(width, height);
  return widget;
}

}  // namespace

// Measures the mean frame time while a list of 10,000 rows scrolls. Draws nothing.
// Returns the fastest of 5 rounds.
BENCH(long_list, "ms") {
  World::Clear();
  Screen::Open(Screen::Kind::None);
  auto* root = new Node("NormalUI");
  root->layer = 5;
  root->Add<InterfaceRoot>();
  auto* list = new Node("list", root);
  auto* panel = list->Add<Panel>();
  panel->SetClipping(Clipping::Soft);
  panel->SetBaseClip({0, 0, 600, 500});
  auto* view = list->Add<ScrollView>();
  auto* board = Make<Widget>(list, "board", {0, 250}, 600, 500);
  board->SetPivot(Pivot::Top);
  auto* row = Make<Image>(board->node, "element", {0, 0}, 600, 60);
  row->SetTexture(Geometry::White());
  row->SetPivot(Pivot::Top);
  Make<Label>(row->node, "name", {-150, -30}, 280, 24);
  Make<Label>(row->node, "score", {150, -30}, 280, 24);
  TableView::TableScrollView<RankCell> rows(row->node);
  rows.setData(10'000);
  World::Frame(1.0 / 60);

  float way = 23;
  double frame = SecondsOf([&] {
    for (int i = 0; i < 200; ++i) {
      view->Drag({0, way});
      World::Frame(1.0 / 60);
    }
    way = -way;
  });
  rows.Destroy();
  World::Clear();
  return frame * 1000 / 200;
}

// Measures the time to load a window of some 700 objects, show it for one frame and destroy it.
// Draws nothing. Returns the fastest of 5 rounds.
BENCH(window_opening, "ms") {
  World::Clear();
  Screen::Open(Screen::Kind::None);
  Assets::AddSource("bench", Assets::Folder("build/content/assets"));
  auto* root = Assets::Load<Template>("UI/Gallery/interface.tmpl")->Instantiate();
  // Loads pictures and letters in advance: in the game, other windows have already loaded them.
  auto first = Assets::Load<Template>("UI/Gallery.tmpl");
  auto held = first->Instantiate(root->Find("Camera"));
  World::Frame(0);
  held->SetActive(false);
  first = nullptr;
  double seconds = SecondsOf([&] {
    Node* window = Assets::Load<Template>("UI/Gallery.tmpl")->Instantiate(root->Find("Camera"));
    World::Frame(0);
    DestroyNow(window);
    FinishDestroyed();
  });
  World::Clear();
  Assets::RemoveSource("bench");
  return seconds * 1000;
}
