#include "client/ui/lists/reading_place.hpp"

#include "client/ui/lists/scroll_view_loop.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/widgets/label.hpp"

using TableView::ScrollList;

namespace {

// Of the rows that all exist, by what tells them apart: their names, or else their words.
using Rows = std::map<std::string, Vector2>;

// From the middle of the view, along the way that the list goes.
Vector2 PlaceOf(const Node& row, const ScrollView& view) {
  const Vector2 place = Vector2(view.node->ToLocal(row.Position())) - Vector2(view.GetPanel()->FinalClip());
  return {view.CanMoveHorizontally() ? place.x : 0, view.CanMoveVertically() ? place.y : 0};
}

std::string WordsOf(const Node& row) {
  std::string words;
  for (auto* label : row.AllInChildren<Label>())
    for (char c : label->Text())
      if (c < '0' || c > '9') words += c;  // amounts and times change
  return words;
}

Rows RowsIn(const ScrollView& view) {
  const auto grid = view.node->GetInChildren<Grid>();
  if (!grid) return {};
  const auto rows = grid->ChildList();
  auto by = [&](auto name) {
    Rows places;
    std::set<std::string> shared;
    for (auto* row : rows)
      if (const std::string key = name(*row); !places.emplace(key, PlaceOf(*row, view)).second)
        shared.insert(key);
    for (auto& key : shared) places.erase(key);
    return places;
  };
  Rows named = by([](const Node& row) { return row.name; });
  return named.size() == rows.size() ? named : by(WordsOf);
}

void MoveBack(ScrollView& view, Vector2 way) {
  view.StopMoving();
  view.MoveBy(way);
  view.InvalidateBounds();
  view.RestrictWithinBounds(true);  // fewer rows may be left
  view.UpdateBars();
}

std::function<void(ScrollView&)> BackToRow(const ScrollView& view) {
  constexpr float kAtTheStart = 0.001f;
  if (const Vector2 share = view.GetPosition(); std::max(share.x, share.y) < kAtTheStart)
    return &ScrollView::ResetPosition;  // there she sees what is new
  Rows seen = RowsIn(view);
  const Vector2 size = view.GetPanel()->ViewSize();
  std::erase_if(seen, [&](auto& row) {
    return std::abs(row.second.x) > size.x / 2 || std::abs(row.second.y) > size.y / 2;
  });
  return [seen, scrolled = view.GetPanel()->ClipOffset()](ScrollView& again) {
    std::optional<Vector2> way;  // single rows change their place; the least way is that of all others
    for (auto& [row, place] : RowsIn(again))
      if (const auto before = seen.find(row); before != seen.end())
        if (const Vector2 own = before->second - place; !way || glm::length(own) < glm::length(*way))
          way = own;
    MoveBack(again, way ? *way : again.GetPanel()->ClipOffset() - scrolled);
  };
}

}  // namespace

ReadingPlace::Look ReadingPlace::LookOf(const ScrollView& view) {
  const Vector2 scrolled = view.GetPanel()->ClipOffset();
  if (const auto list = ScrollList::Of(view)) return {scrolled, static_cast<float>(list->totalcellnum)};
  if (const auto loop = view.node->Get<UIScrollViewLoop>())
    return {scrolled, static_cast<float>(loop->Count())};
  return {scrolled, view.Bounds().width + view.Bounds().height};
}

ReadingPlace::ReadingPlace(ScrollView& view) : left(LookOf(view)) {
  if (const auto list = ScrollList::Of(view))
    back = [place = list->GetProgress()](ScrollView& again) { ScrollList::Of(again)->SetProgress(place); };
  else if (const auto loop = view.node->Get<UIScrollViewLoop>())
    back = [place = loop->Reads()](ScrollView& again) {
      again.node->Need<UIScrollViewLoop>()->ReadOn(place);
    };
  else
    back = BackToRow(view);
}

bool ReadingPlace::Return(ScrollView& view) {
  const Look now = LookOf(view);
  if (!now.rows || now == shown) return false;
  back(view);
  shown = LookOf(view);
  return true;
}
