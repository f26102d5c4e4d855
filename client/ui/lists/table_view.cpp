/*
 * Shows long lists with cell objects for just the rows near the view, moving these cells from row
 * to row. setData and Refill go through Take, which hides the cells in use and sets the new row
 * count; Show then puts a free or new cell at the height that Top gives. During a movement the
 * host calls CheckAllChatState, which frees cells that have left the view and shows missing rows.
 * GetProgress and SetProgress carry the reading position across a refill. Init must run first,
 * since it measures the row height and the start position.
 */
#include "client/ui/lists/table_view.hpp"

#include "client/core/prefab_manager.hpp"
#include "engine/widgets/list_rows.hpp"

namespace TableView {

CLASS(ElementBase, Object);
FIELDS(ElementBase, root, slot, extParam);
METHODS(ElementBase, setShow);
RECORD(Progress);
FIELDS(Progress, scrollpos, paneloffset);
CLASS(ScrollList, Object);
PRIVATE_FIELDS(ScrollList, enterbottomdownEvent, totalcellnum, elementList);
METHODS(ScrollList, InitOn, KnowEntriesBy, Refill, GetAllElement, Destroy);
MAY_BE_NONE(ScrollList, Init, ticking);
MAY_BE_NONE(ScrollList, InitOn, 2);

namespace {
// Leads from a view's node back to its list, for Of. A node holds one link, so a second Init on
// the same view replaces the first list here.
struct ScrollListLink : Component {
  Ref<ScrollList> list;
};
CLASS(ScrollListLink, Component);
}  // namespace

void ElementBase::reset() { SCRIPTED(ElementBase, reset); }

void ElementBase::setObject(Node* o) {
  SCRIPTED(ElementBase, setObject, o);
  root = o;
  root->SetActive(true);
  setShow(false);
}

void ElementBase::update() {
  SCRIPTED(ElementBase, update);
  if (!extParam.size()) return;
  const Value& first = extParam[0];
  if (first.Is<Action>() || first.Is<std::shared_ptr<ScriptFunction>>()) first.To<Action>()(this);
}

void ElementBase::setShow(bool on) {
  // Hidden cells stay active and lose their position, so Show has to place a cell again each time
  // it is reused.
  root->SetLocalScale(Vector3(on ? 1 : 0));
  if (!on) root->SetLocalPosition(Vector3(0));
}

void ScrollList::InitOn(Node* row, Object* ticking) {
  const Ref<Node> place = Ref(row)->Parent();
  const Ref<ScrollView> view = place->GetInParents<ScrollView>();
  if (!ticking) ticking = ChatUpdateHelper::GetInstance(view->node);
  Init(view.get(), place->Need<Widget>(), row->Need<Widget>(), ticking);
}

void ScrollList::Init(ScrollView* view, Widget* container, Widget* original, Object* ticking) {
  SCRIPTED(ScrollList, Init, view, container, original, ticking);
  scrollview = view;
  panel = scrollview->GetPanel();
  board = container;
  element = original;
  // Null if the object is of another type; dragging then attaches nothing.
  host = dynamic_cast<ChatInfo::ChatWindowUpdate*>(ticking);
  view->node->GetOrAdd<ScrollListLink>()->list = this;
  view->wheelFactor = 0;
  element->node->SetActive(false);
  // Also the tolerance in GetProgress, even when the rows differ in height.
  cellheight = element->Height();
  // The clip's y at rest. ScrolledDistance subtracts the current one: from -50 at rest to -170 now
  // is 120 scrolled.
  panelheightfix = panel->FinalClip().y;
  view->onDragStarted.Add({this, &ScrollList::OnDragStarted});
  view->onStoppedMoving.Add({this, &ScrollList::OnStoppedMoving});
}

Maybe<ScrollList> ScrollList::Of(const ScrollView& view) {
  const auto own = view.node->Get<ScrollListLink>();
  return own ? own->list.get() : nullptr;
}

ScrollList::~ScrollList() {
  reflect::RunWithoutScripts("the end of a list", [this] { Destroy(); });
}

void ScrollList::Destroy() {
  RunGuarded("the end of a list", [this] {
    if (auto* ticking = host.get()) ticking->DettachUpdate({this, &ScrollList::CheckAllChatState});
  });
  // A second call, such as the destructor's after an explicit one, finds no host and detaches
  // nothing.
  host = nullptr;
}

void ScrollList::setCellType(CellType type, RowHeightCallback height) {
  SCRIPTED(ScrollList, setCellType, type, height);
  getCellHeight = type == CellType::DiffHeight ? height : nullptr;
}

void ScrollList::KnowEntriesBy(Number number, int inRow) {
  numberOf = std::move(number);
  entriesInRow = inRow;
}

// With heights 30, 50 and 20 the tops are 0, 30, 80 and 100; the extra last one is the height of
// the whole list. They are kept until Take clears them, so a row that changes its height in
// between is not noticed.
int ScrollList::Top(int row) {
  if (!getCellHeight) return cellheight * row;
  if (tops.empty()) {  // asks for each row's height once
    tops.reserve(static_cast<std::size_t>(totalcellnum) + 1);
    tops.push_back(0);
    for (int i = 0; i < totalcellnum; ++i) tops.push_back(tops.back() + getCellHeight(i));
  }
  return tops[static_cast<std::size_t>(std::clamp(row, 0, totalcellnum))];
}

// With 5 rows of 100, height 250 gives row 2, and so does 200, where that row begins. Gives -1
// above the list or when it is empty, and the last row for heights past the end.
int ScrollList::RowAtHeight(float height) {
  int low = 0, high = totalcellnum;  // binary search for the first row below `height`
  while (low < high) {
    const int middle = (low + high) / 2;
    if (static_cast<float>(Top(middle)) <= height)
      low = middle + 1;
    else
      high = middle;
  }
  return low - 1;
}

void ScrollList::Recycle() {
  while (!elementList.empty()) {
    // Needs the old tops and scroll position, from which FindUnmovedCell later recognises a cell
    // that may stay where it is.
    elementList.back()->offsetBefore = static_cast<float>(Top(elementList.back()->slot)) - ScrolledDistance();
    elementList.back()->setShow(false);
    freeelementList.push_back(std::move(elementList.back()));
    elementList.pop_back();
  }
}

void ScrollList::Take(int rows, Args params) {
  // Must come first: it measures the cells with the old row count and heights, which the next
  // lines discard.
  Recycle();
  totalcellnum = std::max(rows, 0);
  extParam = params;
  tops.clear();
  returnTarget = {};
  board->SetHeight(Height());
  bottomReached = false;
}

void ScrollList::setData(int rows, Args params) {
  SCRIPTED(ScrollList, setData, rows, params);
  Take(rows, std::move(params));
  const float view = panel->FinalClip().w;
  // Includes a row that begins right at the lower edge: with rows of 100, a view of 250 shows rows
  // 0 to 2, one of 300 rows 0 to 3. An empty list gives -1 and shows none.
  for (int row = 0, last = RowAtHeight(view); row <= last; ++row) Show(row);
  // A list that fits may never be moved, so its end is reported at once, even with no rows.
  if (static_cast<float>(Height()) <= view) OnBottomReached();
  panel->SetDirty();
  scrollview->InvalidateBounds();
  scrollview->ResetPosition();
  UpdateScrollBar();
}

void ScrollList::Refill(int rows, Args params, bool keepsPlace) {
  if (!keepsPlace) return setData(rows, std::move(params));
  // Read before Take, which hides the cells this looks at and forgets returnTarget.
  const auto place = GetProgress();
  Take(rows, std::move(params));
  SetProgress(place);
}

std::vector<std::int64_t> ScrollList::EntryIdsInRow(int row) const {
  std::vector<std::int64_t> entries;
  // With 3 entries per row, row 2 asks for entries 6, 7 and 8. Without a number callback the
  // result is empty.
  for (int i = 0; numberOf && i < entriesInRow; ++i) entries.push_back(numberOf(row * entriesInRow + i));
  return entries;
}

// Returns a free cell that showed the same entries at this place, if any: a finger may be on it during a
// refill, and must not end up on another entry.
auto ScrollList::FindUnmovedCell(int row) -> Cells::iterator {
  if (!numberOf || freeelementList.empty()) return freeelementList.end();
  const auto entries = EntryIdsInRow(row);
  const float at = static_cast<float>(Top(row)) - ScrolledDistance();
  return std::ranges::find_if(freeelementList, [&](auto& cell) {
    return cell->entries == entries && std::abs(cell->offsetBefore - at) < 1;
  });
}

// The caller makes sure that the row has no cell yet. The cell is appended, so elementList is not
// sorted by row.
void ScrollList::Show(int row) {
  Held<ElementBase> cell;
  if (freeelementList.empty()) {
    cell = NewElement();
    cell->setObject(PrefabManager::Instantiate(element->node, board->node));
  } else {
    auto free = FindUnmovedCell(row);
    // Second choice is a cell that last showed this row, then the last free one. The list is not
    // empty here, so stepping back from its end is valid.
    if (free == freeelementList.end()) free = std::ranges::find(freeelementList, row, &ElementBase::slot);
    if (free == freeelementList.end()) --free;
    cell = std::move(*free);
    freeelementList.erase(free);
  }
  // Slot, parameters and entries are set before update, which reads them to fill the cell.
  cell->slot = row;
  cell->extParam = extParam;
  cell->entries = EntryIdsInRow(row);
  cell->setShow(true);
  cell->root->SetLocalPosition({0, -Top(row), 0});
  elementList.push_back(cell);
  ListRows::Refill(cell->root.get(), [&] { cell->update(); });
}

float ScrollList::ScrolledDistance() const { return panelheightfix - panel->FinalClip().y; }

// Shows the rows in view and one more at each side, for fast scrolling.
void ScrollList::CheckAllChatState(Value) {
  UpdateScrollBar();
  const float view = panel->FinalClip().w, scrolled = ScrolledDistance();
  int first = 0, end = totalcellnum;
  if (view < static_cast<float>(Height())) {
    // `end` is exclusive. With rows of 100, a view of 250 and 320 scrolled, rows 3 to 5 are in
    // view; first becomes 2 and end 7, so rows 2 to 6 have cells.
    end = std::min(RowAtHeight(scrolled + view) + 2, totalcellnum);
    first = RowAtHeight(scrolled);
    if (first > 0 && static_cast<float>(Top(first)) == scrolled)
      --first;  // the row above ends right at the edge
    first = std::clamp(first - 1, 0, totalcellnum - 1);
    end = std::max(end, first + 1);
    // Still fills the view when dragged beyond an end.
    while (static_cast<float>(Top(end) - Top(first)) < view && (first > 0 || end < totalcellnum)) {
      if (first > 0)
        --first;
      else
        ++end;
    }
  }
  // Goes backwards so that erasing does not shift the cells still to be checked, and comes before
  // the showing so that the freed cells can be used again at once.
  for (std::size_t i = elementList.size(); i-- > 0;) {
    auto cell = elementList[i];
    if (cell->slot >= first && cell->slot < end) continue;
    cell->setShow(false);
    freeelementList.push_back(cell);
    elementList.erase(elementList.begin() + static_cast<std::ptrdiff_t>(i));
  }
  auto missing = [&](int row) { return !std::ranges::count(elementList, row, &ElementBase::slot); };
  // Rows that can keep their unmoved cell go first; otherwise an earlier row could take that cell
  // as just any free one.
  for (int row = first; row < end; ++row)
    if (missing(row) && FindUnmovedCell(row) != freeelementList.end()) Show(row);
  for (int row = first; row < end; ++row)
    if (missing(row)) Show(row);  // in any free cell
  // Counts the extra row below the view: with 20 rows of 100 and a view of 250 this is true from
  // 1550 scrolled, 200 before the end.
  if (end == totalcellnum) OnBottomReached();
}

void ScrollList::OnBottomReached() {
  // The flag is set before the event, so a handler that calls reflash does not raise it again.
  // Take and OnStoppedMoving clear it.
  if (std::exchange(bottomReached, true)) return;
  if (enterbottomdownEvent) enterbottomdownEvent();
}

void ScrollList::OnDragStarted() {
  if (moving) return;
  // Clears bottomReached, so that each movement can report the end once more. It also clears
  // moving, which is therefore set afterwards.
  OnStoppedMoving();
  moving = true;
  if (auto* ticking = host.get()) ticking->AttachUpdate({this, &ScrollList::CheckAllChatState});
}

void ScrollList::OnStoppedMoving() {
  bottomReached = false;
  moving = false;
  if (auto* ticking = host.get()) ticking->DettachUpdate({this, &ScrollList::CheckAllChatState});
}

Progress ScrollList::GetProgress() {
  SCRIPTED(ScrollList, GetProgress);
  Progress place{scrollview->node->LocalPosition(), panel->ClipOffset(), {}};
  // Targets hold only while the offset is exactly the one SetProgress left.
  if (place.paneloffset != returnTarget.paneloffset) returnTarget = {};  // the player has scrolled since
  const float top = ScrolledDistance(), end = top + panel->FinalClip().w;
  for (auto& cell : elementList) {
    const auto begins = static_cast<float>(Top(cell->slot)), ends = static_cast<float>(Top(cell->slot + 1));
    if (ends <= top || begins >= end) continue;
    for (const auto entry : cell->entries) {
      // Keeps the earlier target for an entry that is at most one row height away from it, so that
      // small shifts do not add up over several refills. With rows of 100 and a target of -20, an
      // entry now at 60 is stored as -20, but one at 180 as 180.
      const auto before = std::ranges::find(returnTarget.read, entry, &std::pair<std::int64_t, float>::first);
      const bool isNear = before != returnTarget.read.end() &&  // moved by one row, not re-sorted
                          std::abs(before->second - (begins - top)) <= static_cast<float>(cellheight);
      // Number 0 marks an empty place in the last row and is not stored.
      if (entry) place.read.emplace_back(entry, isNear ? before->second : begins - top);
    }
  }
  return place;
}

// Returns how far the visible entries have moved, none if all are gone. Single entries may change their rank,
// so the smallest move shared by a row of entries counts.
std::optional<float> ScrollList::MovementSince(const Progress& place) {
  std::vector<float> moves;
  // Ends as soon as all the read entries are found. If none were read, as without a number
  // callback, numberOf is not called.
  for (int i = 0; i < totalcellnum * entriesInRow && moves.size() < place.read.size(); ++i) {
    const auto read = std::ranges::find(place.read, numberOf(i), &std::pair<std::int64_t, float>::first);
    if (read == place.read.end()) continue;
    moves.push_back(static_cast<float>(Top(i / entriesInRow)) - ScrolledDistance() - read->second);
  }
  if (moves.empty()) return std::nullopt;
  std::ranges::sort(moves, {}, [](float move) { return std::abs(move); });
  // With 2 entries per row and moves of 0, 100, 100 and 100, the 0 stands alone and 100 is chosen.
  // If no move is shared by enough entries, the smallest is used.
  const auto shared = std::ranges::find_if(moves, [&](float move) {
    return std::ranges::count_if(moves, [&](float other) { return std::abs(other - move) < 1; }) >=
           entriesInRow;
  });
  return shared == moves.end() ? moves.front() : *shared;
}

void ScrollList::SetProgress(Progress progress) {
  SCRIPTED(ScrollList, SetProgress, progress);
  // Returns to the stored offset first, because MovementSince compares the new rows with distances
  // measured there. If two rows of 100 were added above, the second move is 200.
  scrollview->MoveBy({0, panel->ClipOffset().y - progress.paneloffset.y});
  const bool isAtTop = ScrolledDistance() <= 0;  // stays at the top, to show new rows
  const auto moved = isAtTop ? std::nullopt : MovementSince(progress);
  scrollview->MoveBy({0, moved.value_or(0)});
  CheckAllChatState();
  scrollview->InvalidateBounds();
  // Fewer rows may be left. A moving list springs back by itself.
  if (!scrollview->IsMoving() && scrollview->RestrictWithinBounds(true)) CheckAllChatState();
  scrollview->UpdateBars();
  // Keeps the distances that were asked for, not those reached, for the next GetProgress.
  returnTarget = {};
  // With several entries per row, each new one pushes different entries to the next row.
  if (moved && entriesInRow > 1) returnTarget = {{}, panel->ClipOffset(), std::move(progress.read)};
  panel->Refresh();
}

void ScrollList::reflash() {
  SCRIPTED(ScrollList, reflash);
  // Fills the rows near the view anew at the same scroll position. Row count, parameters and known
  // row heights stay as they are.
  Recycle();
  CheckAllChatState();
}

void ScrollList::setProgressBar(ProgressBar* bar) {
  SCRIPTED(ScrollList, setProgressBar, bar);
  progressBar = bar;
  if (scrollview->verticalBar == progressBar)
    scrollview->verticalBar = nullptr;  // the bar would count only the rows that exist
  progressBar->onChange.Add({this, &ScrollList::OnBarMoved});
  // Read before UpdateScrollBar changes the size; it serves as the smallest size from then on.
  if (auto* scrollBar = dynamic_cast<ScrollBar*>(bar)) defaultBarSize = scrollBar->BarSize();
  UpdateScrollBar();
}

void ScrollList::OnBarMoved() {
  const float range = static_cast<float>(Height()) - panel->FinalClip().w;
  // Ignores changes made while UpdateScrollBar sets the bar, which would otherwise move the list
  // in turn. With a height of 2000, a view of 250 and the bar at 0.5, the list goes to 875.
  if (showingBar || range <= 0) return;
  scrollview->MoveBy({0, progressBar->Value() * range - ScrolledDistance()});
  CheckAllChatState();
}

void ScrollList::UpdateScrollBar() {
  if (!progressBar || showingBar) return;
  // Has to be cleared on every way out, or the bar would no longer move the list or be updated.
  showingBar = true;
  const auto whole = static_cast<float>(Height());
  const float view = panel->FinalClip().w, scrolled = ScrolledDistance();
  const bool shown = totalcellnum > 0 && view <= whole;
  progressBar->node->SetActive(shown);
  if (!shown) return void(showingBar = false);
  const float range = whole - view;
  progressBar->SetValue(range > 0 ? scrolled / range : 0);
  if (auto* scrollBar = dynamic_cast<ScrollBar*>(progressBar.get())) {
    // The bar shrinks while the list is pulled beyond an end.
    const float beyond = range <= 0     ? std::abs(scrolled) / whole
                         : scrolled < 0 ? -scrolled / view
                                        : std::max(scrolled - range, 0.0f) / view;
    // A height of 400 in a view of 250 gives 1 - 150 / 250 = 0.4; much longer lists get
    // defaultBarSize. Pulled 50 beyond the top, 0.4 shrinks by a fifth to 0.32.
    const float size = std::max(defaultBarSize, 1 - std::abs(range / view));
    scrollBar->SetBarSize(size * (1 - Clamp01(beyond)));
  }
  showingBar = false;
}

}  // namespace TableView
