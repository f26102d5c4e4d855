/*
 * Scrolls content by shifting the panel's node one way and its clip offset the other, so that the
 * view stays put on the screen. Press, Drag and Scroll turn input into movement and a speed;
 * LateUpdate lets that speed fade and, where content lies beyond its ends, hands over to a
 * SpringPanel on the same node. Clamping, positions and bars all rest on the distances to both
 * ends. These use bounds cached for one frame, so content changed within a frame counts only once
 * `measured` is cleared.
 */
#include "engine/widgets/scroll_view.hpp"

CLASS(ScrollView, Component);
FIELDS(ScrollView, movement, wheelFactor, momentum, momentumAmount, restrictWithin, horizontalBar,
       verticalBar);
METHODS(ScrollView, GetPanel, ResetPosition, MoveBy, SetPosition, GetPosition, UpdateBars, StopMoving,
        IsMoving);
CLASS(SpringPanel, Component);
METHODS(SpringPanel, Begin, Stop);

namespace {

// Layout units per hundredth of a world unit: the scale of CurrentMomentum times `momentumAmount`. The
// interface is 2 world units high.
constexpr float kMomentumUnits = 3.2f;
constexpr float kSpringBack = 13;

}  // namespace

// Integrates the fading speed exactly, so the way covered does not depend on the frame rate.
// Strength 9 gives a fading of 3, and a start at 300 units a second covers at most 300 / 3 = 100
// units.
Vector3 DecaySpeed(Vector3& speed, float strength, float seconds) {
  float fading = std::max(strength, 0.01f) / 3;
  float left = std::exp(-fading * seconds);
  Vector3 way = speed * ((1 - left) / fading);
  speed *= left;
  return way;
}

Maybe<Panel> ScrollView::GetPanel() const { return node->Get<Panel>(); }

Rect ScrollView::Bounds() const {
  if (measured && measuredIn == Time::Frames()) return bounds;
  measured = true;
  measuredIn = Time::Frames();
  std::optional<Rect> all;
  for (auto* child : node->Children())
    if (auto own = Widget::BoundsOf(child, node)) {
      if (!all) all = own;
      float right = std::max(all->x + all->width, own->x + own->width),
            top = std::max(all->y + all->height, own->y + own->height);
      all->x = std::min(all->x, own->x), all->y = std::min(all->y, own->y);
      all->width = right - all->x, all->height = top - all->y;
    }
  return bounds = all.value_or(Rect{});
}

void ScrollView::MoveBy(Vector2 units) {
  if (units == Vector2(0)) return;
  node->SetLocalPosition(node->LocalPosition() + Vector3(units, 0));
  if (const auto panel = GetPanel()) panel->SetClipOffset(panel->ClipOffset() - units);
}

// Moves that align the content's start with the view's start, and its end with the view's end.
std::pair<Vector2, Vector2> ScrollView::DistancesToEnds() const {
  const auto panel = GetPanel();
  if (!panel) return {Vector2(0), Vector2(0)};
  Rect content = Bounds();
  if (content == Rect{}) return {panel->ClipOffset(), panel->ClipOffset()};  // empty: back to the start
  Vector4 clip = panel->FinalClip();
  Vector2 soft = panel->Clips() ? panel->ClipSoftness() : Vector2(0);
  // Keeps content out of the faded soft edge; content that barely fits is centred.
  auto gap = [](float edge, float spare) { return spare < 0 ? edge : std::min(edge, spare / 2); };
  // `clip` holds the view's centre in x and y and its size in z and w. For a view 100 wide around
  // 0 and content 300 wide from x = -50, without softness, toStart.x is 0 and toEnd.x is 50 + 50 -
  // 300 = -200.
  Vector2 toStart(clip.x - clip.z / 2 + gap(soft.x, clip.z - content.width) - content.x,
                  clip.y + clip.w / 2 - gap(soft.y, clip.w - content.height) - content.y - content.height);
  Vector2 toEnd(clip.x + clip.z / 2 - soft.x - content.x - content.width,
                clip.y - clip.w / 2 + soft.y - content.y);
  if (content.width <= clip.z) toEnd.x = toStart.x;  // short content rests at the start
  if (content.height <= clip.w) toEnd.y = toStart.y;
  return {toStart, toEnd};
}

Vector2 ScrollView::DistanceOutOfBounds() const {
  // Content dragged 30 units to the right of its start has toStart.x = -30, so the move is -30.
  // The signs are reversed for y, which grows upwards.
  auto [toStart, toEnd] = DistancesToEnds();
  // Content starts at the left and scrolls left, or at the top and scrolls up.
  Vector2 move(toStart.x < 0 ? toStart.x
               : toEnd.x > 0 ? toEnd.x
                             : 0,
               toStart.y > 0 ? toStart.y
               : toEnd.y < 0 ? toEnd.y
                             : 0);
  if (toStart.x == toEnd.x) move.x = toStart.x;
  if (toStart.y == toEnd.y) move.y = toStart.y;
  return {CanMoveHorizontally() ? move.x : 0, CanMoveVertically() ? move.y : 0};
}

bool ScrollView::RestrictWithinBounds(bool instant) {
  Vector2 move = DistanceOutOfBounds();
  if (glm::length(move) < 0.5f) return false;
  if (instant) {
    SpringPanel::Stop(node);
    MoveBy(move);
    measured = false;
  } else {
    SpringPanel::Begin(node, node->LocalPosition() + Vector3(move, 0), kSpringBack);
  }
  return true;
}

void ScrollView::ResetPosition() {
  StopMoving();
  measured = false;
  auto [toStart, toEnd] = DistancesToEnds();
  MoveBy({CanMoveHorizontally() ? toStart.x : 0, CanMoveVertically() ? toStart.y : 0});
  measured = false;
  UpdateBars();
}

Vector2 ScrollView::GetPosition() const {
  auto [toStart, toEnd] = DistancesToEnds();
  // With 50 units scrolled and 150 to go, this is 50 / (50 + 150) = 0.25. Overscroll gives values
  // below 0 or above 1.
  auto share = [](float start, float end) { return start == end ? 0 : start / (start - end); };
  return {share(toStart.x, toEnd.x), share(toStart.y, toEnd.y)};
}

void ScrollView::SetPosition(float x, float y, bool updateBars) {
  StopMoving();
  measured = false;
  auto [toStart, toEnd] = DistancesToEnds();
  MoveBy({CanMoveHorizontally() ? toStart.x + (toEnd.x - toStart.x) * x : 0,
          CanMoveVertically() ? toStart.y + (toEnd.y - toStart.y) * y : 0});
  measured = false;
  if (updateBars) UpdateBars();
}

void ScrollView::UpdateBars() {
  const auto panel = GetPanel();
  if (!panel || (!horizontalBar && !verticalBar)) return;
  // Keeps changes made here from returning through ScrollToBars, whose SetPosition would stop the
  // momentum.
  updatingBars = true;
  Vector2 position = GetPosition(), view = panel->ViewSize();
  Rect content = Bounds();
  auto show = [](const Ref<ProgressBar>& bar, float share, float seen, float whole) {
    if (!bar) return;
    bar->SetValue(share);
    if (auto* scrollBar = dynamic_cast<ScrollBar*>(bar.get())) {
      float beyond = share < 0 ? -share : share > 1 ? share - 1 : 0;  // overscroll, by which the bar shrinks
      // A view of 100 over content of 400 gives a bar of 0.25. At a share of 1.1 the overscroll is
      // 30 units, 0.3 of the view, and the bar shrinks to 0.175.
      scrollBar->SetBarSize(whole <= seen ? 1 : seen / whole * (1 - Clamp01(beyond * (whole - seen) / seen)));
      scrollBar->SetAlpha(whole <= seen ? 0 : 1);
    }
  };
  show(horizontalBar, position.x, view.x, content.width);
  show(verticalBar, position.y, view.y, content.height);
  updatingBars = false;
}

void ScrollView::ScrollToBars() {
  if (updatingBars) return;
  Vector2 position = GetPosition();
  SetPosition(horizontalBar ? horizontalBar->Value() : position.x,
              verticalBar ? verticalBar->Value() : position.y, false);
}

void ScrollView::Start() {
  for (auto& bar : {horizontalBar, verticalBar})
    if (bar) bar->onChange.Add({this, &ScrollView::ScrollToBars});
  UpdateBars();
}

bool ScrollView::IsFast() const { return glm::length(speed) * momentumAmount * kMomentumUnits > 150; }

// Leaves `moving` set, so that LateUpdate still ends the movement and runs onStoppedMoving.
void ScrollView::StopMoving() {
  speed = Vector2(0);
  SpringPanel::Stop(node);
}

// Touches and wheel

void ScrollView::Press(bool down) {
  if (down) {
    held = true;
    StopMoving();
    return;
  }
  held = false;
  if (!std::exchange(dragging, false)) {
    // The press stopped any spring, so a release without a drag has to start it again.
    if (restrictWithin) moving |= RestrictWithinBounds(false);
    return;
  }
  moving = true;
  const double rests = std::max(0.1, 1.5 * Time::FrameUnscaled());  // slow frames deliver moves late
  if (Time::Real() - lastDrag > rests) speed = Vector2(0);          // the finger had come to rest
  if (!momentum) speed = Vector2(0);
  // Speed left here would carry the content on once the spring has arrived.
  if (restrictWithin && RestrictWithinBounds(false)) speed = Vector2(0);
  onDragFinished.Run(StepName("drag finished"));
}

void ScrollView::Drag(Vector2 pixels) {
  if (!IsActive()) return;
  if (!std::exchange(dragging, true)) {
    moving = true;
    onDragStarted.Run(StepName("drag started"));
  }
  // Converts pixels to the panel's local units.
  float scale = node->Parent() ? node->Parent()->WorldScale().y : 1;
  Vector2 way = pixels * (InterfaceRoot::PixelSize() * 2 / InterfaceRoot::Size().y / std::max(scale, 1e-9f));
  if (!CanMoveHorizontally()) way.x = 0;
  if (!CanMoveVertically()) way.y = 0;
  double now = Time::Real();
  // The limits avoid a division by zero for moves in the same instant, and make a pause count as
  // 0.1 s at most.
  auto seconds = static_cast<float>(std::clamp(now - lastDrag, 0.004, 0.1));
  lastDrag = now;
  // Averages old and new speed, in a scale that LateUpdate multiplies back. With an amount of 35,
  // 11.2 units in 0.01 s are 1120 / 112 = 10, which from rest gives 5.
  speed = glm::mix(speed, way / seconds / (kMomentumUnits * std::max(momentumAmount, 0.1f)), 0.5f);
  if (restrictWithin) {  // beyond the ends, content moves at half speed
    Vector2 out = DistanceOutOfBounds();
    if (out.x * way.x < 0) way.x /= 2;
    if (out.y * way.y < 0) way.y /= 2;
  }
  MoveBy(way);
  measured = false;
  UpdateBars();
}

void ScrollView::Scroll(float wheel) {
  if (wheelFactor == 0) return;
  // LateUpdate ignores the speed while a spring is active, so the wheel would have no effect until
  // it arrived.
  SpringPanel::Stop(node);
  float push = -wheel * wheelFactor * 20;
  speed += CanMoveVertically() ? Vector2(0, push) : Vector2(-push, 0);
  moving = true;
}

void ScrollView::LateUpdate() {
  if (!moving || held) return;
  const auto spring = node->Get<SpringPanel>();
  if (spring && spring->IsActive()) {
    measured = false;
    return UpdateBars();
  }
  float toSpeed = kMomentumUnits * momentumAmount;
  Vector3 now(speed * toSpeed, 0);
  if (glm::length(now) > 8) {
    Vector2 out = restrictWithin ? DistanceOutOfBounds() : Vector2(0);
    // Beyond the ends the speed fades at 20 instead of 3 per second, so overscroll stays short.
    MoveBy(Vector2(DecaySpeed(now, glm::length(out) > 0.5f ? 60.0f : 9.0f, Time::FrameUnscaled())));
    speed = Vector2(now) / toSpeed;
    measured = false;
    return UpdateBars();
  }
  speed = Vector2(0);
  // `moving` stays true while the spring runs; after it has arrived, a later frame gets past this
  // line and reports the stop.
  if (restrictWithin && RestrictWithinBounds(false)) return;
  moving = false;
  UpdateBars();
  onStoppedMoving.Run(StepName("stopped moving"));
}

void ScrollView::OnDisable() {
  // Clears `held` too, or a press cut off here would keep LateUpdate idle after the view is
  // enabled again.
  held = dragging = moving = false;
  speed = Vector2(0);
}

// Springs

SpringPanel* SpringPanel::Begin(Node* panel, const Vector3& position, float strength,
                                Callback<void()> finished) {
  // The panel's spring is reused, so a new target replaces the old one, whose callback is dropped
  // without running.
  auto* spring = panel->GetOrAdd<SpringPanel>();
  spring->target = position;
  spring->strength = strength;
  spring->onFinished = std::move(finished);
  spring->SetEnabled(true);
  return spring;
}

void SpringPanel::Stop(Node* panel) {
  if (const auto spring = panel->Get<SpringPanel>()) spring->SetEnabled(false);
}

void SpringPanel::LateUpdate() {
  Vector3 before = node->LocalPosition();
  // The share of the way that is left depends only on the time: at strength 13 and 60 frames a
  // second, 100 units shrink to about 80.5 in one frame.
  Vector3 next = target + (before - target) * std::exp(-strength * Time::FrameUnscaled());
  bool arrived = glm::length(next - target) < 0.5f;
  if (arrived) next = target;
  node->SetLocalPosition(next);
  if (const auto panel = node->Get<Panel>())
    panel->SetClipOffset(panel->ClipOffset() - Vector2(next - before));
  if (!arrived) return;
  // Disabled and emptied before the callback runs, so that it may begin another spring on this
  // panel.
  SetEnabled(false);
  auto finished = std::exchange(onFinished, {});
  if (finished) RunGuarded(StepName("finished"), [&] { finished(); });
}
