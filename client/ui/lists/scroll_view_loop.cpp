/*
 * Shows a long list with few item objects: those in view and a small margin beyond it. Update runs
 * Validate, which at each end adds an item while the end one is visible, or releases it once it
 * and its neighbour are out of view. Take and ReleaseItem recycle the objects through `free`, Fill
 * gives them data, and PlaceBeside positions them. itemsList holds an unbroken run of data indices
 * in rising order, on which Refill and ScrollTo rely. Init comes first, as it sets the data and
 * the item to clone.
 */
#include "client/ui/lists/scroll_view_loop.hpp"

CLASS(UIScrollViewLoop, LuaBehaviour);
FIELDS(UIScrollViewLoop, arrangement, itemParent, maxPerLine, itemGap, itemsList);
using LoopItemInfo = UIScrollViewLoop::LoopItemInfo;
RECORD(LoopItemInfo);
FIELDS(LoopItemInfo, itemObj, widget, dataIndex, gridPos);

// The handler keeps the bare pointer, so `onShow` must outlive the filling of items.
void UIScrollViewLoop::Init(Node* item, Args datas, IItemObj* onShow) {
  Init(item, datas,
       DelegateHandler([onShow](Node* object, Value data) { onShow->OnShowItem(object, data); }));
}

static bool IsItemVisible(const UIScrollViewLoop::Item& item) {
  return item->widget && item->widget->IsVisible();
}

void UIScrollViewLoop::Init(Node* item, Args datas, DelegateHandler onShow) {
  SCRIPTED(UIScrollViewLoop, Init, item, datas, onShow);
  scrollView = node->Get<ScrollView>();
  if (!item || !scrollView || !itemParent) return LogError("有属性没有赋值");
  // Walks a copy, since destroying a child changes the parent's own list.
  for (Node* child : std::vector(itemParent->Children())) DestroyNow(child);
  original = item;
  datasList = datas;
  itemsList.clear();
  free.clear();
  OnItemInit = onShow;
  Validate();
}

// Exchanges the data while the shown items keep their places, by finding how far their indices
// shifted. `numberOf` must identify an item in both lists. Returns false and changes nothing if no
// items are shown, none is found again, or the new list has fewer items than are shown.
bool UIScrollViewLoop::Refill(Args datas, const Number& numberOf) {
  if (itemsList.empty()) return false;
  const int count = static_cast<int>(datas.size());
  auto number = [&](const Args& list, int index) { return numberOf(list[static_cast<std::size_t>(index)]); };
  // Counts the shown items that are found again `way` places further on. After two items were
  // added in front, way = 2 matches them all.
  auto sameAfter = [&](int way) {
    return std::ranges::count_if(itemsList, [&](const Item& item) {
      const int index = item->dataIndex + way;
      return index >= 0 && index < count && number(datas, index) == number(datasList, item->dataIndex);
    });
  };
  int moved = 0;
  auto most = sameAfter(moved);
  // Tries near shifts first and takes a further one only if it matches more items, so a tie goes
  // to the smaller shift.
  for (int way = 1; way < std::max(count, static_cast<int>(datasList.size())); ++way)
    for (int each : {way, -way})
      if (const auto same = sameAfter(each); same > most) most = same, moved = each;

  const auto& top = itemsList.front();
  const int first = top->dataIndex, last = itemsList.back()->dataIndex;
  if (!most || last - first >= count) return false;
  if (!first && top->widget && top->widget->IsVisible()) moved = 0;  // stays at the top, to show new items
  // Keeps the whole run inside the new list: items 3 to 8 in a list of 10 can shift by -3 to 1.
  // The length check above ensures that this range is not empty.
  moved = std::clamp(moved, -first, count - 1 - last);
  datasList = datas;
  for (auto& item : itemsList) {
    // Fill moves the object to zero, so its place is saved and put back.
    const Vector3 place = item->itemObj->LocalPosition();
    Fill(item, item->dataIndex + moved);
    item->itemObj->SetLocalPosition(place);
  }
  return true;
}

// Applies a changed `maxPerLine` or `itemGap`. Each item is its own neighbour with direction 0, so
// where lines hold one item it stays in place.
void UIScrollViewLoop::LayOut() {
  for (auto& item : itemsList) {
    item->gridPos = GridPositionOf(item->dataIndex);
    PlaceBeside(item, item, 0);
  }
}

float UIScrollViewLoop::DistanceBelowTop(const Item& item) const {
  // Measured downwards from the view's top edge to the item's: 0 if they meet, negative if the
  // item begins above.
  const Vector4 view = scrollView->GetPanel()->FinalClip();
  const Rect own = Widget::BoundsOf(item->itemObj.get(), scrollView->node).value_or(Rect{});
  return view.y + view.w / 2 - own.y - own.height;
}

// Limits `below`, so that no gap opens at either end of the list.
float UIScrollViewLoop::LimitToListEnds(const Item& item, float below) const {
  const auto panel = scrollView->GetPanel();
  const int perLine = std::max(maxPerLine, 1), line = item->dataIndex / perLine;
  const float height = item->widget->LocalSize().y, each = height + itemGap.y, soft = panel->ClipSoftness().y;
  // `above` is the height of the lines before this one, `under` reaches from its top to the end of
  // the list. For item 4 of 10, 90 high with gaps of 10, they are 400 and 590.
  const float above = each * static_cast<float>(line),
              under = each * static_cast<float>((Count() - 1) / perLine - line) + height;
  // The limit at the top is applied last and wins if the list is shorter than the view.
  return std::min(std::max(below, panel->ViewSize().y - soft - under), soft + above);
}

UIScrollViewLoop::Reading UIScrollViewLoop::GetScrollPosition() const {
  Reading reads;
  for (auto& item : itemsList) {
    // Takes the first item whose middle is below the top edge: one 100 high is passed over if it
    // begins 60 above the edge, but taken at 40. If none qualifies, the last item remains.
    reads = {item->dataIndex, DistanceBelowTop(item)};
    if (reads.below + item->widget->LocalSize().y / 2 > 0) break;
  }
  return reads;
}

void UIScrollViewLoop::ScrollTo(Reading place) {
  if (!Count()) return;
  // The list may have become shorter since the place was read.
  const int index = std::min(place.item, Count() - 1);
  auto read = std::ranges::find(itemsList, index, [](const Item& item) { return item->dataIndex; });
  if (read == itemsList.end()) {
    // The wanted item is not among those shown, so the run starts anew from the first item of its
    // line, which stands at the same height: with 3 per line, index 7 starts at 6.
    while (!itemsList.empty()) {
      ReleaseItem(itemsList.back());
      itemsList.pop_back();
    }
    const int line = std::max(maxPerLine, 1);
    const Item first = Take();
    Fill(first, index / line * line);
    PlaceBeside(first, first, 0);
    Name(first);
    read = itemsList.insert(itemsList.end(), first);
  }
  scrollView->StopMoving();
  // Moves the content up by the difference: an item 150 below the top that belongs at 50 moves up
  // by 100.
  scrollView->MoveBy({0, DistanceBelowTop(*read) - LimitToListEnds(*read, place.below)});
}

void UIScrollViewLoop::Update() {
  // At least one step per frame, and more when `steps` has several due, since one Validate adds at
  // most one item per end.
  for (int due = std::max(steps.Take(Time::Frame()), 1); due > 0; --due) Validate();
}

void UIScrollViewLoop::Validate() {
  if (!datasList.size()) return;
  if (itemsList.empty()) {
    Item item = Take();
    Fill(item, 0);
    Name(item);
    itemsList.push_back(item);
  }
  // Without a visible item, the code below would strip the run from both ends.
  if (std::ranges::none_of(itemsList, IsItemVisible)) return;

  if (Item first = itemsList.front(); IsItemVisible(first)) {
    if (first->dataIndex > 0) {
      Item item = Take();
      Fill(item, first->dataIndex - 1);
      PlaceBeside(item, first, 1);
      itemsList.insert(itemsList.begin(), item);
    }
  } else if (itemsList.size() > 1 && !IsItemVisible(itemsList[1])) {
    // One hidden item stays as a margin, so small movements do not release and refill it again and
    // again. `first` is a copy and still holds the item after the erase.
    itemsList.erase(itemsList.begin());
    ReleaseItem(first);
  }

  if (Item last = itemsList.back(); IsItemVisible(last)) {
    if (last->dataIndex < static_cast<int>(datasList.size()) - 1) {
      Item item = Take();
      Fill(item, last->dataIndex + 1);
      PlaceBeside(item, last, -1);
      Name(item);
      itemsList.push_back(item);
    }
  } else if (itemsList.size() > 1 && !IsItemVisible(itemsList[itemsList.size() - 2])) {
    itemsList.pop_back();
    ReleaseItem(last);
  }
}

// A reused item still has its old place and contents until Fill and PlaceBeside have run.
UIScrollViewLoop::Item UIScrollViewLoop::Take() {
  Item item;
  if (free.empty()) {
    item = std::make_shared<LoopItemInfo>();
    item->itemObj = Widget::AddChild(itemParent.get(), original.get());
    const auto child = item->itemObj->Find("widget");
    item->widget = child ? child->Get<Widget>() : nullptr;
    if (!item->widget) LogError("item 中没有找到 widget 对象.");
  } else {
    item = free.front();
    free.pop_front();
  }
  item->itemObj->SetActive(true);
  return item;
}

Vector2 UIScrollViewLoop::GridPositionOf(int index) const {
  const int line = maxPerLine ? index / maxPerLine : 0, place = maxPerLine ? index % maxPerLine : 0;
  return arrangement == Arrangement::Horizontal ? Vector2(place, line) : Vector2(line, place);
}

void UIScrollViewLoop::Fill(const Item& item, int index) {
  item->dataIndex = index;
  item->gridPos = GridPositionOf(index);
  if (OnItemInit) OnItemInit(item->itemObj.get(), datasList[static_cast<std::size_t>(index)]);
  item->itemObj->SetLocalPosition(Vector3(0));
}

// `direction`: 1 before the neighbour, -1 after it.
void UIScrollViewLoop::PlaceBeside(const Item& item, const Item& neighbour, float direction) {
  const auto size = item->widget->LocalSize(), other = neighbour->widget->LocalSize();
  if (maxPerLine > 1) {
    // In a grid the place depends on `gridPos` alone, not on the neighbour. Cells of 100 by 80
    // with gaps of 10 put (1, 2) at x = 110, y = -180.
    const Vector2 at = (itemGap + size) * item->gridPos;
    item->itemObj->SetLocalPosition({at.x, -at.y, 0});
  } else {
    // From centre to centre: heights of 60 and 100 with a gap of 10 give 90.
    const Vector2 way = itemGap + (other + size) * 0.5f;
    const bool across = scrollView->movement == ScrollMovement::Horizontal;
    item->itemObj->SetLocalPosition(neighbour->itemObj->LocalPosition() +
                                    (across ? Vector3(-way.x, 0, 0) : Vector3(0, way.y, 0)) * direction);
  }
  // Makes the item's visibility known for the next frame.
  item->widget->AttachToPanel();
  item->widget->Invalidate(true);
  scrollView->InvalidateBounds();
}

void UIScrollViewLoop::ReleaseItem(const Item& item) {
  constexpr std::size_t kKept = 10;
  // Enough spares are kept already, so this object is destroyed.
  if (free.size() >= kKept) return Destroy(item->itemObj);
  item->dataIndex = -1;
  item->gridPos = {-1, -1};
  item->itemObj->SetActive(false);
  free.push_back(item);
}

// Call it before adding the item to itemsList: the first one becomes item_000. Items added at the
// front are not renamed, so names can repeat.
void UIScrollViewLoop::Name(const Item& item) {
  item->itemObj->name = Format("item_{0:000}", itemsList.size());
}
