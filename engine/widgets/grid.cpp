/*
 * Lays out the children of a node, in cells of a fixed size for Grid and in columns and rows that
 * fit their largest child for Table. Both choose and sort the children, note their places, set new
 * ones and shift them all by the pivot. Only then are moved children marked and a surrounding
 * scroll view settled, and onReposition runs last. The old places must be noted before the first
 * move and for the same list, as they are compared by index.
 */
#include "engine/widgets/grid.hpp"

#include "engine/base/sort.hpp"
#include "engine/widgets/recent_changes.hpp"
#include "engine/widgets/scroll_view.hpp"

CLASS(Grid, Component);
FIELDS(Grid, arrangement, sorting, pivot, maxPerLine, cellWidth, cellHeight, hideInactive);
METHODS(Grid, GetCellWidth, GetCellHeight, SetCellWidth, SetCellHeight, AddChild, GetChild, ChildList,
        Reposition, RepositionLater);
CLASS(Table, Component);
FIELDS(Table, columns, follows, downwards, hideInactive, sorting, pivot, padding);
METHODS(Table, ChildList, Reposition, RepositionLater);

namespace {

std::vector<Node*> ArrangedChildren(const Node* parent, bool hideInactive, Sorting sorting,
                                    const std::function<int(const Node*, const Node*)>& order) {
  std::vector<Node*> children;
  for (auto* child : parent->Children())
    if (!hideInactive || child->Active()) children.push_back(child);
  // Names are compared as text, so "10" comes before "2". Equal names keep the order of the nodes.
  if (sorting == Sorting::ByName)
    std::stable_sort(children.begin(), children.end(),
                     [](const Node* a, const Node* b) { return a->name < b->name; });
  if (sorting == Sorting::Custom && order) Sort(children, order);
  return children;
}

// Shifts the laid-out children so that `pivot` of the whole lies at the node.
void AlignToPivot(const std::vector<Node*>& children, Pivot pivot, Vector2 size) {
  int place = static_cast<int>(pivot);
  // Pivots count row by row from the top left, so the remainder gives the column and the quotient
  // the row. For pivot 4 and a size of 200 by 100, the children move 100 left and 50 up.
  Vector3 shift(-size.x * static_cast<float>(place % 3) / 2, size.y * static_cast<float>(place / 3) / 2, 0);
  if (shift == Vector3(0)) return;
  for (auto* child : children) child->SetLocalPosition(child->LocalPosition() + shift);
}

std::vector<Vector3> PlacesOf(const std::vector<Node*>& children) {
  std::vector<Vector3> places;
  for (auto* child : children) places.push_back(child->LocalPosition());
  return places;
}

// Children that moved ignore taps for a moment, see interface.cpp.
void MarkMovedAsNew(const std::vector<Node*>& children, const std::vector<Vector3>& before) {
  constexpr float kFinger = 10;  // layout units: smaller moves do not count
  for (std::size_t i = 0; i < children.size(); ++i)
    if (glm::distance(children[i]->LocalPosition(), before[i]) > kFinger) RecentChanges::MarkNew(children[i]);
}

// A list in a scroll view keeps its scroll position, or moves to its end if it became shorter.
void KeepScrollPosition(const Node& layout) {
  const auto view = layout.Parent() ? layout.Parent()->Get<ScrollView>() : nullptr;
  if (!view || !view->GetPanel()) return;
  // The children have just moved, so the old bounds must go before the view is restricted to them.
  view->InvalidateBounds();
  const bool isAsBuilt = view->GetPanel()->ClipOffset() == Vector2(0);
  const auto spring = view->node->Get<SpringPanel>();
  const bool isOnItsWay = view->IsMoving() || (spring && spring->IsActive());
  // A view that was not scrolled, or that is still moving or springing to a place, is left alone.
  if (!isAsBuilt && !isOnItsWay) view->RestrictWithinBounds(true);
  view->UpdateBars();
}

}  // namespace

std::vector<Node*> Grid::ChildList() const { return ArrangedChildren(node, hideInactive, sorting, order); }

Node* Grid::GetChild(int index) const {
  auto children = ChildList();
  // An index out of range, such as the -1 that Index returns for a stranger, gives null.
  return index >= 0 && index < std::ssize(children) ? children[static_cast<std::size_t>(index)] : nullptr;
}

int Grid::Index(const Node* child) const {
  auto children = ChildList();
  auto found = std::find(children.begin(), children.end(), child);
  return found == children.end() ? -1 : static_cast<int>(found - children.begin());
}

void Grid::AddChild(Node* child) {
  child->SetParent(node, false);
  Reposition();
}

void Grid::Reposition() {
  const auto children = ChildList();
  const auto before = PlacesOf(children);
  // Without a limit, all children share one line.
  int line = maxPerLine > 0 ? maxPerLine : std::max(static_cast<int>(children.size()), 1);
  int furthest[2] = {0, 0};
  for (int i = 0; i < std::ssize(children); ++i) {
    // With 3 per line, child 7 has `along` 1 and `next` 2: column 1 and row 2 if horizontal,
    // column 2 and row 1 otherwise.
    int along = i % line, next = i / line;
    int x = arrangement == Arrangement::Horizontal ? along : next,
        y = arrangement == Arrangement::Horizontal ? next : along;
    furthest[0] = std::max(furthest[0], x), furthest[1] = std::max(furthest[1], y);
    Node* child = children[static_cast<std::size_t>(i)];
    child->SetLocalPosition(
        {static_cast<float>(x) * cellWidth, static_cast<float>(-y) * cellHeight, child->LocalPosition().z});
  }
  // The size runs from the first cell's position to the last one's: three columns of 100 count as
  // 200.
  AlignToPivot(children, pivot,
               {static_cast<float>(furthest[0]) * cellWidth, static_cast<float>(furthest[1]) * cellHeight});
  MarkMovedAsNew(children, before);
  KeepScrollPosition(*node);
  if (onReposition) onReposition();
}

// Tables

std::vector<Node*> Table::ChildList() const { return ArrangedChildren(node, hideInactive, sorting, nullptr); }

void Table::Start() {
  // Connects the children present now; a change in the size of one lays out the whole table again.
  if (follows)
    for (auto* child : node->Children())
      if (const auto widget = child->Get<Widget>()) widget->onSizeChanged.Add({this, &Table::Reposition});
  Reposition();
}

void Table::Reposition() {
  const auto children = ChildList();
  const auto before = PlacesOf(children);
  // At least 1 even without children, as it is a divisor below.
  std::size_t perRow =
      columns > 0 ? static_cast<std::size_t>(columns) : std::max<std::size_t>(children.size(), 1);
  std::vector<Rect> bounds;
  // The number of rows is rounded up: 7 children at 3 per row need 3.
  std::vector<float> widths(perRow), heights((children.size() + perRow - 1) / perRow);
  for (std::size_t i = 0; i < children.size(); ++i) {
    // Bounds are taken in the child's own space, so its scale must be applied to get sizes in the
    // table. A child without bounds counts as empty.
    Rect own = Widget::BoundsOf(children[i], children[i]).value_or(Rect{});
    const Vector3& scale = children[i]->LocalScale();
    own = {own.x * scale.x, own.y * scale.y, own.width * scale.x, own.height * scale.y};
    bounds.push_back(own);
    widths[i % perRow] = std::max(widths[i % perRow], own.width);
    heights[i / perRow] = std::max(heights[i / perRow], own.height);
  }
  float y = 0, width = 0;
  for (std::size_t row = 0; row < heights.size(); ++row) {
    float x = 0;
    for (std::size_t i = row * perRow; i < std::min(children.size(), (row + 1) * perRow); ++i) {
      const Rect& own = bounds[i];
      // Aligns the child within its cell by the table's pivot.
      float right = (widths[i % perRow] - own.width) * static_cast<float>(static_cast<int>(pivot) % 3) / 2;
      float down = (heights[row] - own.height) * static_cast<float>(static_cast<int>(pivot) / 3) / 2;
      // Places the edge of the child's bounds, not its origin, in the cell. In the first row of a
      // downward table, with a padding of 5 and bounds from -20 to 20 that fill the cell, the
      // child goes to -25 and so covers -5 to -45.
      float top = downwards ? -y - padding.y - down - own.y - own.height
                            : y + padding.y + heights[row] - down - own.height - own.y;
      children[i]->SetLocalPosition({x + padding.x + right - own.x, top, children[i]->LocalPosition().z});
      // Padding lies on both sides of a cell, so neighbours are two paddings apart.
      x += widths[i % perRow] + 2 * padding.x;
    }
    width = std::max(width, x);
    y += heights[row] + 2 * padding.y;
  }
  AlignToPivot(children, pivot, {width, downwards ? y : -y});
  MarkMovedAsNew(children, before);
  KeepScrollPosition(*node);
  if (onReposition) onReposition();
}
