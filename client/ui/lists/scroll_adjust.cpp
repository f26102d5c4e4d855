/*
 * Snaps a grid in a scroll view to whole cells. Repos collects the active cells and picks the
 * first one to show, Adjust springs the panel to it, and OnAdjustFinish updates the buttons. The
 * button handlers change the index and call Adjust, so they rely on the cells that the last Repos
 * collected. The automatic variant calls the same handlers from a timer routine, and uses
 * OnAdjustFinish to turn round at the ends.
 */
#include "client/ui/lists/scroll_adjust.hpp"

#include "client/core/client_msg_dispatcher.hpp"

CLASS(UIScrollAdjust, LuaBehaviour);
FIELDS(UIScrollAdjust, springStrength, moveForward, moveBackward);
CLASS(UIScrollAdjustAuto, UIScrollAdjust);

void UIScrollAdjust::Start() {
  moveForward->onClick.Add({this, &UIScrollAdjust::OnMoveForward});
  moveBackward->onClick.Add({this, &UIScrollAdjust::OnMoveBackward});
  mScrollView = node->GetInParents<ScrollView>();
  if (!mScrollView) {
    LogWarning(Format("{0} requires ScrollView on a parent object in order to work",
                      reflect::ClassInfo::Of(this).name));
    SetEnabled(false);
    return;
  }
  mScrollView->onDragFinished.Set({this, &UIScrollAdjust::OnDragFinished});
  for (auto& bar : {mScrollView->horizontalBar, mScrollView->verticalBar})
    if (auto* slider = dynamic_cast<Slider*>(bar.get()))
      slider->onDragFinished.Set({this, &UIScrollAdjust::OnDragFinished});
  Panel* panel = mScrollView->GetPanel();
  const auto grid = node->Get<Grid>();
  if (!panel || !grid) return;
  // The grid's offset from the panel's centre before any scrolling. A cell is in place when its
  // position less this offset lies on the centre.
  mStartPos = node->Position() - PanelCenter();
  // Adding 0.5 before the cut to int rounds to the nearest count: 580 / 200 + 0.5 = 3.4 gives 3
  // cells.
  const Vector2 cells = panel->ViewSize() / Vector2(grid->cellWidth, grid->cellHeight) + 0.5f;
  mShowNum = static_cast<int>(mScrollView->CanMoveHorizontally() ? cells.x : cells.y);
  Begin();
}

Vector3 UIScrollAdjust::PanelCenter() const {
  const auto corners = mScrollView->GetPanel()->WorldCorners();
  return (corners[0] + corners[2]) * 0.5f;
}

void UIScrollAdjust::OnDragFinished() {
  if (Enabled()) Repos();
}

void UIScrollAdjust::Repos() {
  SCRIPTED(UIScrollAdjust, Repos);
  if (!mScrollView || !mScrollView->GetPanel() || !node->ChildCount()) return;
  // The point to which momentum would carry the cells.
  Vector3 swing(mScrollView->CurrentMomentum() * mScrollView->momentumAmount, 0);
  const Vector3 aim = PanelCenter() - DecaySpeed(swing, 9, 2) * 0.01f;
  mShowChilds.clear();
  mShowIndex = 0;
  float nearest = std::numeric_limits<float>::max();
  for (Node* child : node->Children()) {
    if (!child->IsActive()) continue;
    const Vector3 way = child->Position() - mStartPos - aim;
    if (const float distance = glm::dot(way, way); distance < nearest) {
      nearest = distance;
      // The child is added below, so Cells() is the index it will get; inactive children do not
      // count.
      mShowIndex = Cells();
    }
    mShowChilds.push_back(child);
  }
  // Keeps the last view full: with 5 cells and 3 per view the index stops at 2. With fewer cells
  // than fit it becomes 0.
  mShowIndex = std::min(mShowIndex, std::max(Cells() - mShowNum, 0));
  Adjust();
}

void UIScrollAdjust::Spring() {
  // Also covers a grid without active cells, where the index 0 is already out of range.
  if (!mScrollView || mShowIndex >= Cells()) return;
  Node* panel = mScrollView->GetPanel()->node;
  const Node* cell = &*mShowChilds[static_cast<std::size_t>(mShowIndex)];
  // How far the cell is from its place, in the panel's own space; moving the panel back by this
  // much brings it there.
  Vector3 way = panel->ToLocal(cell->Position() - mStartPos) - panel->ToLocal(PanelCenter());
  way.z = 0;
  if (!mScrollView->CanMoveHorizontally()) way.x = 0;
  if (!mScrollView->CanMoveVertically()) way.y = 0;
  SpringPanel::Begin(panel, panel->LocalPosition() - way, springStrength,
                     {this, &UIScrollAdjust::OnAdjustFinish});
}

// Updates the buttons at once, without waiting for the spring to report its end.
void UIScrollAdjust::Adjust() {
  Spring();
  OnAdjustFinish();
}

void UIScrollAdjust::OnAdjustFinish() {
  SCRIPTED(UIScrollAdjust, OnAdjustFinish);
  // With 5 cells and 3 per view, forward shows at index 0 and 1, and backward at 1 and 2. If there
  // are no more cells than fit, both are hidden.
  moveForward->node->SetActive(Cells() >= mShowNum && mShowIndex < Cells() - mShowNum);
  moveBackward->node->SetActive(Cells() >= mShowNum && mShowIndex > 0);
}

void UIScrollAdjust::OnMoveForward() {
  SCRIPTED(UIScrollAdjust, OnMoveForward);
  if (mShowIndex < Cells() - mShowNum) ++mShowIndex;
  Adjust();
}

void UIScrollAdjust::OnMoveBackward() {
  SCRIPTED(UIScrollAdjust, OnMoveBackward);
  if (mShowIndex > 0) --mShowIndex;
  Adjust();
}

namespace {
constexpr float kRest = 5, kTick = 0.2f;
}

// Replaces the immediate Repos of the base class: AutoDrag makes the first one after a tick.
void UIScrollAdjustAuto::Begin() {
  mScrollView->onDragStarted.Set({this, &UIScrollAdjustAuto::OnDragStart});
  Run(AutoDrag());
}

void UIScrollAdjustAuto::OnDragStart() { isDraging = true; }

void UIScrollAdjustAuto::OnDragFinished() {
  isDraging = false;
  waiteTime = kRest;
  UIScrollAdjust::OnDragFinished();
}

// Unlike the base class, leaves OnAdjustFinish to the end of the spring, so the direction turns
// once the last cell has arrived.
void UIScrollAdjustAuto::Adjust() {
  Spring();
  if (Cells() > 1) ClientMsgDispatcher::Instance().Dispatch(MH_Dot, MA_Dot, {mShowIndex});
}

void UIScrollAdjustAuto::OnAdjustFinish() {
  SCRIPTED(UIScrollAdjustAuto, OnAdjustFinish);
  if (Cells() < mShowNum) {
    moveForward->node->SetActive(false);
    moveBackward->node->SetActive(false);
  } else if (mShowIndex == 0) {
    // `movingLeft` stands for stepping forward. Between the ends the direction stays as it was.
    movingLeft = true;
  } else if (mShowIndex >= Cells() - mShowNum) {  // the last step, also with several cells in view
    movingLeft = false;
  }
}

void UIScrollAdjustAuto::OnMoveForward() {
  SCRIPTED(UIScrollAdjustAuto, OnMoveForward);
  // Rests again only if there is a step to make.
  if (mShowIndex < Cells() - mShowNum) waiteTime = kRest;
  UIScrollAdjust::OnMoveForward();
}

void UIScrollAdjustAuto::OnMoveBackward() {
  SCRIPTED(UIScrollAdjustAuto, OnMoveBackward);
  if (mShowIndex > 0) waiteTime = kRest;
  UIScrollAdjust::OnMoveBackward();
}

Routine UIScrollAdjustAuto::AutoDrag() {
  co_await Seconds(kTick);
  Repos();
  for (double last = Time::Real();;) {
    co_await Seconds(kTick);
    const double now = Time::Real();
    if (!isDraging) {
      waiteTime -= static_cast<float>(now - last);
      if (waiteTime <= 0) movingLeft ? OnMoveForward() : OnMoveBackward();
    }
    // Also advances during a drag, so that the time spent dragging is not taken off the next rest.
    last = now;
  }
}
