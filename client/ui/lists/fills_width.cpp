#include "client/ui/lists/reading_place.hpp"
#include "client/ui/lists/scroll_view_loop.hpp"

namespace {

// On the clipping panel of a list, to fit it to the screen: makes it as wide as `page`, a widget anchored to
// the sides of its page. Lines then hold more cells, or a longer one if a cell fills the line. Keeps the
// reading position, also when a phone is unfolded and folded again.
class FillsWidth : public Component {
 public:
  Ref<Widget> page;     // by default the parent's widget
  float cellWidth = 0;  // as designed, with the gap; read from the grid if there is one

  void Wake() override {
    loop = node->Get<UIScrollViewLoop>();
    if (const auto grid = node->GetInChildren<Grid>()) cellWidth = grid->cellWidth;
    loopWidth = cellWidth;
    if (!page) page = node->Parent()->Get<Widget>();
    if (!page) return;
    page->onSizeChanged.Add({this, &FillsWidth::Follow});
    if (const float more = Missing(); more != 0) Fill(more);
  }

 private:
  float Missing() const { return static_cast<float>(page->Width()) - node->Need<Panel>()->BaseClip().z; }

  void Follow() {
    const float more = Missing();
    if (more == 0) return;
    auto* view = node->Need<ScrollView>();
    if (!place || !place->IsUnchanged(*view)) place.emplace(*view);
    Fill(more);
    place->Return(*view);
  }

  void Fill(float more) {
    auto* view = node->Need<Panel>();
    Vector4 region = view->BaseClip();
    region.z += more;
    view->SetBaseClip(region);
    if (page->node != node->Parent()) {
      const float middle = node->Parent()->ToLocal(page->WorldCenter()).x, scrolled = view->ClipOffset().x;
      node->SetLocalPosition({middle - scrolled, node->LocalPosition().y, 0});
    }
    for (Node* child : node->Children()) {
      const auto grid = child->Get<Grid>();
      if (const auto shelves = child->Get<Table>()) WidenCells(*shelves, more);
      if (WidenRow(*child, more)) continue;
      const float before = beside;
      if (grid) grid->cellWidth += 2 * std::exchange(beside, 0.f);
      if (grid && !WidenCells(*grid, more)) continue;
      if (grid) CenterTwoColumns(*grid);
      child->SetLocalPosition(child->LocalPosition() + Vector3(beside - before - more / 2, 0, 0));
    }
    node->Need<ScrollView>()->InvalidateBounds();
    if (!loop) return;
    const float before = loopWidth;
    Share(loop->maxPerLine, loopWidth, more);
    loop->itemGap.x += loopWidth - before;
    loop->LayOut();
  }

  static bool WidenRow(const Node& row, float more) {
    const auto widget = row.Get<Widget>();
    if (widget) widget->SetWidth(widget->Width() + static_cast<int>(more));
    return widget;
  }

  // Returns true if lines of several cells begin at the left.
  bool WidenCells(Grid& grid, float more) const {
    if (grid.maxPerLine == 1) {
      for (Node* cell : grid.node->Children()) WidenRow(*cell, more);
      return false;
    }
    if (grid.maxPerLine > 1) Share(grid.maxPerLine, grid.cellWidth, more);
    grid.Reposition();
    return grid.pivot == Pivot::TopLeft;
  }

  // Leaves as much room beside two columns as between them: far apart they look like two lists.
  void CenterTwoColumns(Grid& grid) {
    if (grid.maxPerLine != 2) return;
    beside = std::max(0.f, grid.cellWidth - cellWidth) / 3;
    grid.cellWidth -= 2 * beside;
    grid.Reposition();
  }

  // Widens shelves that lie one below the other, each with a grid of its own.
  void WidenCells(Table& shelves, float more) const {
    for (Node* shelf : shelves.node->Children()) {
      WidenRow(*shelf, more);
      if (const auto grid = shelf->GetInChildren<Grid>()) WidenCells(*grid, more);
    }
    shelves.Reposition();
  }

  // Fits as many cells as possible into a line, and widens the gaps.
  void Share(int& cells, float& width, float more) const {
    constexpr float kCloser = 0.05f;  // share of a cell by which cells may move closer unnoticed
    const float line = static_cast<float>(cells - 1) * width + more;
    const int gaps = std::max(1, static_cast<int>(line / cellWidth + kCloser));
    cells = gaps + 1;
    width = line / static_cast<float>(gaps);
  }

  Ref<UIScrollViewLoop> loop;
  std::optional<SavedScrollPosition> place;  // kept until the player scrolls
  float loopWidth = 0;                       // current cell width
  float beside = 0;                          // margin at each side of two columns
};

}  // namespace

CLASS(FillsWidth, Component);
FIELDS(FillsWidth, page, cellWidth);
MAY_BE_NONE(FillsWidth, page);
