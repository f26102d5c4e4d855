/*
 * Saves where a scroll view stands and brings it back after its content was rebuilt. The
 * constructor picks the way by the kind of list: the progress of a ScrollList, the reading of a
 * UIScrollViewLoop, or else the places of the rows themselves. Return applies it once there is
 * content and notes the resulting look, with which IsUnchanged compares later.
 */
#include "client/ui/lists/reading_place.hpp"

#include "client/ui/lists/scroll_view_loop.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/widgets/label.hpp"

using TableView::ScrollList;

namespace {

// Positions of rows by name, or by text if names repeat.
using Rows = std::map<std::string, Vector2>;

// Offset from the view's start, in the scroll direction.
Vector2 PlaceOf(const Node& row, const ScrollView& view) {
  // The clip holds a centre and a size. The left edge becomes x = 0 and the top edge y = 0, with
  // lower rows at negative y: in a view 400 high around 0, a row at 150 gets 150 - 200 = -50.
  const Vector4 seen = view.GetPanel()->FinalClip();
  const Vector2 place = Vector2(view.node->ToLocal(row.Position())) - Vector2(seen);
  return {view.CanMoveHorizontally() ? place.x + seen.z / 2 : 0,
          view.CanMoveVertically() ? place.y - seen.w / 2 : 0};
}
// Grows to the right and downwards: {0, -120} gives 120.
float DistanceFromStart(Vector2 place) { return std::round(place.x - place.y); }

std::string TextWithoutDigits(const Node& row) {
  std::string words;
  for (auto* label : row.AllInChildren<Label>())
    for (char c : label->Text())
      if (c < '0' || c > '9') words += c;  // amounts and times change
  return words;
}

Rows RowPositions(const ScrollView& view) {
  const auto grid = view.node->GetInChildren<Grid>();
  if (!grid) return {};
  const auto rows = grid->ChildList();
  auto by = [&](auto name) {
    Rows places;
    std::set<std::string> shared;
    for (auto* row : rows)
      if (const std::string key = name(*row); !places.emplace(key, PlaceOf(*row, view)).second)
        shared.insert(key);
    // A key that several rows share identifies none of them, so it is dropped altogether.
    for (auto& key : shared) places.erase(key);
    return places;
  };
  Rows named = by([](const Node& row) { return row.name; });
  // Names serve only if each row has its own; otherwise `named` is shorter than `rows`, and the
  // texts are used.
  return named.size() == rows.size() ? named : by(TextWithoutDigits);
}

void ScrollBackBy(ScrollView& view, Vector2 way) {
  // Comes first, so that leftover momentum does not carry the view away from the restored place.
  view.StopMoving();
  view.MoveBy(way);
  view.InvalidateBounds();
  view.RestrictWithinBounds(true);  // fewer rows may be left
  view.UpdateBars();
}

std::function<void(ScrollView&)> MakeScrollRestorer(const ScrollView& view) {
  constexpr float kAtTheStart = 0.001f;
  if (const Vector2 share = view.GetPosition(); std::max(share.x, share.y) < kAtTheStart)
    return &ScrollView::ResetPosition;  // stays at the start, to show new rows
  Rows seen = RowPositions(view);
  const Vector2 size = view.GetPanel()->ViewSize();
  // Keeps the rows that began within the view: y runs from 0 at the top to -size.y at the bottom.
  std::erase_if(seen, [&](auto& row) {
    return row.second.x < 0 || row.second.x > size.x || row.second.y > 0 || row.second.y < -size.y;
  });
  return [seen, size, scrolled = view.GetPanel()->ClipOffset()](ScrollView& again) {
    std::vector<std::pair<Vector2, Vector2>> left;  // old and new places
    for (auto& [row, place] : RowPositions(again))
      if (const auto before = seen.find(row); before != seen.end()) left.emplace_back(before->second, place);
    // Follows the row that moved least, since single rows may change their rank. With another width all rows
    // wrap anew, so it follows the first one.
    const bool isAsWide = again.GetPanel()->ViewSize() == size;
    // If rows at -50 and -150 come back at -50 and -250, they moved by 0 and 100: the first is
    // followed, and the view stays.
    const auto read = std::ranges::min_element(left, {}, [&](auto& row) {
      return isAsWide ? std::pair(glm::length(row.first - row.second), 0.f)
                      : std::pair(DistanceFromStart(row.first), DistanceFromStart(row.second));
    });
    // If no row is recognized, the old clip offset is restored instead.
    ScrollBackBy(again,
                 read == left.end() ? again.GetPanel()->ClipOffset() - scrolled : read->first - read->second);
  };
}

}  // namespace

SavedScrollPosition::Look SavedScrollPosition::ReadScrollState(const ScrollView& view) {
  const Vector2 scrolled = view.GetPanel()->ClipOffset();
  if (const auto list = ScrollList::Of(view)) return {scrolled, static_cast<float>(list->totalcellnum)};
  if (const auto loop = view.node->Get<UIScrollViewLoop>())
    return {scrolled, static_cast<float>(loop->Count())};
  return {scrolled, view.Bounds().width + view.Bounds().height};
}

// The restorers look the list up again in the view they are given, and hold just the saved place.
SavedScrollPosition::SavedScrollPosition(ScrollView& view) : left(ReadScrollState(view)) {
  if (const auto list = ScrollList::Of(view))
    back = [place = list->GetProgress()](ScrollView& again) { ScrollList::Of(again)->SetProgress(place); };
  else if (const auto loop = view.node->Get<UIScrollViewLoop>())
    back = [place = loop->GetScrollPosition()](ScrollView& again) {
      again.node->Need<UIScrollViewLoop>()->ScrollTo(place);
    };
  else
    back = MakeScrollRestorer(view);
}

bool SavedScrollPosition::IsUnchanged(const ScrollView& view) const {
  const Look now = ReadScrollState(view);
  return glm::length(now.scrolled - shown.scrolled) < 1 && std::abs(now.rows - shown.rows) < 1;
}

bool SavedScrollPosition::Return(ScrollView& view) {
  if (!ReadScrollState(view).rows) return false;
  back(view);
  // Read after the move, since the bounds may have stopped the view short of the old place.
  shown = ReadScrollState(view);
  return true;
}
