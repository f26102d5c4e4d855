#include "engine/widgets/interface.hpp"

#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/recent_changes.hpp"
#include "engine/widgets/scroll_view.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(InterfaceRoot, Component);
METHODS(InterfaceRoot, Size, PixelSize);
CLASS(InterfaceCamera, Component);
FIELDS(InterfaceCamera, eventMask, takesTouches);
METHODS(InterfaceCamera, GetCamera, Click, LastTouch);
CLASS(Listener, Component);
METHODS(SecondTaps, Ignore);
METHODS(Listener, SetClick, SetPress, SetDrag, AddClick, Get);

namespace {

std::vector<InterfaceCamera*> cameras;  // the front-most first
struct Finger : InterfaceTouch {
  Ref<Node> list;                // the list that drags scroll, or a view around it
  bool isEarly = false;          // aimed at earlier content; does not click
  bool mayMeanOtherRow = false;  // unclear, as the list has just slid by itself
  bool isPressSent = false;
  double began = 0, shown = 0;  // `shown`: time of the frame that handled the press
  double aimed = 0;             // time of the content that it is aimed at
};
std::map<int, Finger> touches;

// A finished tap.
struct FinishedTap {
  Vector2 place{0};
  Ref<Node> met;
  double end = 0;
  bool wasEarly = false;
  std::optional<double> left;  // time since which something else is there
};
std::vector<FinishedTap> tapped;
InterfaceTouch* currentTouch = nullptr;
Ref<InterfaceCamera> currentCamera, lastCamera;
Vector2 lastPosition{0};
Ref<Node> hovered;

// How far a tap may move, in layout units; the smaller limit applies along a list's scroll direction.
constexpr float kSlipInList = 10, kSlip = 24;

// Objects ignore taps in their first third of a second on the screen, as these were aimed at what was there
// before. After such an early tap, the next counts once 0.25 seconds have passed.
constexpr double kSight = 1.0 / 3, kPause = 0.25;
// If a list slides by itself, a tap within this time means the old row; later, perhaps the new one.
constexpr double kFollows = 0.2;
constexpr double kAnswer = 10;   // seconds in which a tap may still take effect
constexpr double kRest = 1;      // see SecondTaps::RestAfterWindows
constexpr float kOnePlace = 40;  // layout units: closer taps are at the same place
constexpr Vector2 kKeys{-1e6f};  // stands for a key press in place of a position
constexpr double kNotYetShown = std::numeric_limits<double>::infinity();

// Makes a camera and a touch the current ones while it exists.
class Handling {
 public:
  Handling(InterfaceCamera* camera, InterfaceTouch* touch) : camera(currentCamera), touch(currentTouch) {
    currentCamera = camera;
    currentTouch = touch;
  }
  ~Handling() {
    currentCamera = camera;
    currentTouch = touch;
  }

 private:
  Ref<InterfaceCamera> camera;
  InterfaceTouch* touch;
};

bool TakesTaps(const Node* node) {
  if (node && ListRows::IsResting(node)) return false;
  for (; node; node = node->Parent())
    if (const auto panel = node->Get<Panel>(); panel && !panel->takesTaps) return false;
  return true;
}

void Send(Node* target, LifeStep step, const Value& argument = {}) {
  if (!target) return;
  const bool isRelease = step == LifeStep::OnPress && !argument.To<bool>();  // always sent, to end a press
  if (!isRelease && !TakesTaps(target)) return;
  std::vector<Ref<Component>> receivers(target->Components().begin(), target->Components().end());
  for (auto& receiver : receivers)
    if (receiver && receiver->IsActive()) receiver->RunStep(step, argument);
}

// An object without a widget has the lowest depth of the widgets below it; without any, it is in front.
int DepthOf(const Node* node) {
  if (const auto widget = node->Get<Widget>()) return widget->Depth();
  int depth = std::numeric_limits<int>::max();
  for (auto* widget : node->AllInChildren<Widget>()) depth = std::min(depth, widget->Depth());
  return depth;
}

// A node's position in its panel's drawing order: for itself and each widget above, the depth, then the
// sibling indices.
std::vector<int> DrawingPosition(const Node* node, const Node* panel) {
  std::vector<int> standing;
  while (node != panel) {
    std::vector<int> level{-1};
    int depth = DepthOf(node);
    do {
      level.push_back(node->SiblingIndex());
      node = node->Parent();
    } while (node != panel && !node->Get<Widget>());
    level.push_back(depth);
    standing.insert(standing.begin(), level.rbegin(), level.rend());
  }
  return standing;
}

std::optional<Vector3> PointOnBox(const BoxCollider& box, const Ray& ray) {  // in world space
  Matrix toLocal = glm::inverse(box.node->World());
  Vector3 from(toLocal * Vector4(ray.origin, 1)), along(toLocal * Vector4(ray.direction, 0));
  if (!(std::abs(along.z) >= 1e-12f)) return {};  // also NaN, if the scale is 0
  Vector3 at = from + along * ((box.center.z - from.z) / along.z);
  if (std::abs(at.x - box.center.x) > box.size.x / 2 || std::abs(at.y - box.center.y) > box.size.y / 2)
    return {};
  return box.node->ToWorld(at);
}

struct Hit {
  Ref<Node> node;
  InterfaceCamera* camera = nullptr;
  Vector3 place{0};  // world space
};

Hit HitAt(Vector2 point) {
  for (auto* camera : cameras) {
    Camera* eye = camera->GetCamera();
    if (!camera->takesTouches || !eye || !eye->IsActive() || !eye->PixelRect().Contains(point)) continue;
    Ray ray = eye->ScreenRay(point);
    Node* best = nullptr;
    std::pair<DrawOrder, std::vector<int>> bestStanding;
    Vector3 bestPlace(0);
    for (auto* collider : Collider::All()) {
      Node* node = collider->node;
      if (!eye->Sees(node->layer) || !(camera->eventMask >> (node->layer & 31) & 1)) continue;
      auto* box = dynamic_cast<BoxCollider*>(collider);
      Panel* panel = box ? Panel::Of(node) : nullptr;
      if (!panel) continue;
      const auto place = PointOnBox(*box, ray);
      if (!place || !panel->IsInside(*place)) continue;
      std::pair standing(panel->OrderOfContent(), DrawingPosition(node, panel->node));
      if (!best || standing > bestStanding) best = node, bestStanding = standing, bestPlace = *place;
    }
    if (best) return {best, camera, bestPlace};
  }
  return {};
}

bool WantsDrags(const Node* node) {
  for (auto* component : node->Components()) {
    if (component->IsActive() && dynamic_cast<DragReceiver*>(component)) return true;
    if (auto* listener = dynamic_cast<Listener*>(component); listener && listener->onDrag.size()) return true;
  }
  return false;
}

// The scroll view under a touch: around the hit object, or one in front of it whose rows take no touches.
Node* ScrollViewAt(const Hit& hit) {
  if (!hit.node) return nullptr;
  if (const auto view = hit.node->GetInParents<ScrollView>()) return view->node;
  Node* list = nullptr;
  DrawOrder front = Panel::Of(hit.node.get())->OrderOfContent();
  for (auto* panel : Panel::All()) {
    const auto view = panel->node->Get<ScrollView>();
    if (!view || !view->IsActive() || !hit.camera->GetCamera()->Sees(panel->node->layer)) continue;
    if (panel->OrderOfContent() > front && panel->IsInside(hit.place))
      list = panel->node, front = panel->OrderOfContent();
  }
  return list;
}

template <class F>
void EachScrollView(const Node* node, F visit) {
  for (; node; node = node->Parent())
    if (const auto view = node->Get<ScrollView>(); view && view->IsActive()) visit(view);
}

struct QuickTapsMarker : Component {};  // see SecondTaps::AllowQuickTaps
CLASS(QuickTapsMarker, Component);

std::vector<struct RestingButton*> restingButtons;  // active ones
std::int64_t lastClosing = -1;                      // frame in which a window with buttons last closed

struct RestingButton : Component {  // see SecondTaps::RestAfterWindows
  void OnEnable() override {
    restingButtons.push_back(this);
    if (lastClosing == Time::Frames()) until = kNotYetShown;
  }
  void OnDisable() override { std::erase(restingButtons, this); }
  double until = 0;
};
CLASS(RestingButton, Component);

bool IsStillThere(const FinishedTap& tap) {
  const Node* met = tap.met.get();
  if (!met || !met->IsActive()) return !tap.met.handle();  // true if the tap hit nothing
  if (tap.place == kKeys) return TakesTaps(met);
  const auto camera = InterfaceCamera::For(met);
  const auto box = met->Get<BoxCollider>();
  return camera && box && PointOnBox(*box, camera->GetCamera()->ScreenRay(tap.place));
}

bool IsEarly(const Ref<Node>& hit, Vector2 place, double time) {
  if (hit && hit->Get<QuickTapsMarker>()) return false;
  if (const auto button = hit ? hit->Get<RestingButton>() : nullptr; button && time < button->until)
    return true;
  if (time < RecentChanges::UnchangedSince(hit.get()) + kSight || !TakesTaps(hit.get())) return true;
  return std::ranges::any_of(tapped, [&](const FinishedTap& tap) {
    if (glm::distance(place, tap.place) * InterfaceRoot::PixelSize() >= kOnePlace) return false;
    if (tap.met && tap.met == hit) return tap.wasEarly && time < tap.end + kPause;
    return tap.left ? time < *tap.left + kSight : !IsStillThere(tap);
  });
}

// Returns `place`, moved by the slides of the list there; see RecentChanges::SlideDistance.
Vector2 FollowSlides(Vector2 place, const Hit& hit, double endedAfter, double begunAfter = 0) {
  const Vector3 way = RecentChanges::SlideDistance(hit.node.get(), endedAfter, begunAfter);
  if (way == Vector3(0)) return place;
  const auto eye = hit.camera->GetCamera();
  return Vector2(eye->WorldToScreen(eye->ScreenToWorld(Vector3(place, 0)) + way));
}
Vector2 IntendedPosition(const Finger& touch) {
  return FollowSlides(touch.position, {touch.pressed, touch.camera.get()}, touch.aimed);
}
bool HasSlid(const Hit& hit, double since) {
  return RecentChanges::SlideDistance(hit.node.get(), since) != Vector3(0);
}

void UpdateFinishedTaps(double now) {
  for (auto& tap : tapped)
    if (tap.left || !IsStillThere(tap)) tap.left = std::min(tap.left.value_or(now), now);
  std::erase_if(tapped, [&](const FinishedTap& tap) {
    return Input::HandledUntil() >
           (tap.left ? std::max(*tap.left + kSight, tap.end + kPause) : tap.end + kAnswer);
  });
}

void Press(Finger& touch) {
  touch.isPressSent = true;
  Handling handling(touch.camera.get(), &touch);
  Send(touch.pressed.get(), LifeStep::OnPress, true);
}

void Begin(Finger& touch, double time) {
  Hit hit = HitAt(touch.position);
  touch.aimed = time - kSight;
  touch.mayMeanOtherRow = false;
  if (HasSlid(hit, touch.aimed)) {
    const Hit before = HitAt(FollowSlides(touch.position, hit, touch.aimed));
    const Hit since = HitAt(FollowSlides(touch.position, hit, touch.aimed, time - kFollows));
    touch.mayMeanOtherRow = before.node != since.node || !HasSlid(before, touch.aimed);
    if (touch.mayMeanOtherRow)
      touch.aimed = kNotYetShown;
    else
      hit = before;
  }
  touch.isDown = true;
  touch.isDrag = false;
  touch.moved = Vector2(0);
  touch.pressed = touch.current = hit.node;
  touch.list = hit.node && !WantsDrags(hit.node.get()) ? ScrollViewAt(hit) : nullptr;
  touch.camera = hit.camera;
  touch.scrolls = nullptr;
  touch.stopsList = touch.isPressSent = false;
  touch.began = time;
  touch.shown = Time::Real();
  touch.isEarly = IsEarly(hit.node, touch.position, time);
  if (hit.camera) lastCamera = hit.camera;
  if (!hit.node) return;
  Handling handling(hit.camera, &touch);
  EachScrollView(touch.list.get(), [&](ScrollView* view) {
    touch.stopsList |= view->IsFast();
    view->Press(true);
  });
  if (!touch.isEarly) Press(touch);
}

// An early touch sends its OnPress later, once it stays or moves: some objects react to a press alone.
void PressIfItStays(double now) {
  for (auto& [id, touch] : touches)
    if (touch.isDown && touch.pressed && !touch.isPressSent && now > touch.shown + kSight) Press(touch);
}

void Move(Finger& touch) {
  touch.moved += touch.delta;
  touch.current = HitAt(IntendedPosition(touch)).node;
  Node* pressed = touch.pressed.get();
  if (!pressed) return;
  Handling handling(touch.camera.get(), &touch);
  Vector2 delta = touch.delta;
  bool wants = WantsDrags(pressed);
  if (!touch.isDrag) {
    ScrollView* nearest = nullptr;  // scrolls in the finger's direction, else the innermost
    const Vector2 moved = glm::abs(touch.moved) * InterfaceRoot::PixelSize();
    const bool isAcross = moved.x > moved.y;
    bool isAlongList = false;
    if (!wants)
      EachScrollView(touch.list.get(), [&](ScrollView* view) {
        bool fits = isAcross ? view->CanMoveHorizontally() : view->CanMoveVertically();
        if (!nearest || (fits && !(isAcross ? nearest->CanMoveHorizontally() : nearest->CanMoveVertically())))
          nearest = view;
        isAlongList |= (view->CanMoveHorizontally() && moved.x >= kSlipInList) ||
                       (view->CanMoveVertically() && moved.y >= kSlipInList);
      });
    if (!isAlongList && glm::length(moved) < (wants ? 2 : kSlip)) return;
    touch.isDrag = true;
    touch.scrolls = nearest;
    delta = touch.moved;
    if (!touch.isPressSent) Press(touch);
  }
  if (touch.scrolls) touch.scrolls->Drag(delta);
  Send(touch.pressed.get(), LifeStep::OnDrag, delta);
}

// Long lists hide pooled rows by a zero scale.
bool HasZeroScale(const Node* node) { return glm::determinant(glm::mat3(node->World())) == 0; }

// True if something has opened over the pressed object, such as a dialog.
bool IsCovered(const Finger& touch) {
  const Hit top = HitAt(touch.position);
  if (!top.node || top.node == touch.pressed) return false;
  if (top.camera != touch.camera.get())
    return std::ranges::find(cameras, top.camera) < std::ranges::find(cameras, touch.camera.get());
  const auto own = Panel::Of(touch.pressed.get());
  return own && Panel::Of(top.node.get())->OrderOfContent() > own->OrderOfContent();
}

void End(Finger& touch, bool cancelled, double time) {
  touch.isDown = false;
  const bool isTap = !cancelled && !touch.isDrag && !touch.stopsList;
  // The object may also have changed while the finger was down.
  touch.isEarly = touch.isEarly || IsEarly(touch.pressed, touch.position, touch.began) ||
                  RecentChanges::HasPriceChanged(touch.pressed.get(), touch.began);
  if (isTap) tapped.push_back({touch.position, touch.pressed, time, touch.isEarly});
  lastPosition = IntendedPosition(touch);
  Handling handling(touch.camera.get(), &touch);
  // Releases the lists even if the pressed object is gone: held ones neither spring back nor move on.
  EachScrollView(touch.list.get(), [](ScrollView* view) { view->Press(false); });
  Node* pressed = touch.pressed.get();
  if (!pressed) return;
  const bool clicks = isTap && !touch.isEarly && touch.current == touch.pressed && !HasZeroScale(pressed) &&
                      !IsCovered(touch);
  if (touch.isPressSent) Send(pressed, LifeStep::OnPress, false);
  if (clicks) Send(touch.pressed.get(), LifeStep::OnClick);
  touch.pressed = nullptr;
  touch.scrolls = nullptr;
}

void Hover() {
  static Vector2 before(-1);
  if (Input::TouchCount() || std::exchange(before, Input::MousePosition()) == Input::MousePosition()) return;
  Ref<Node> now = HitAt(before).node;
  if (now == hovered) return;
  auto tell = [](Node* node, bool on) {
    if (const auto button = node ? node->Get<Button>() : nullptr) button->SetHovered(on);
  };
  tell(hovered.get(), false);
  tell(now.get(), true);
  hovered = now;
}

// Changes before this time affect no tap any more, not even a finger held for long.
double OldestTapTime() {
  double past = Input::HandledUntil();
  for (auto& touch : Input::Touches())
    if (const Finger& finger = touches[touch.finger]; finger.isDown)
      past = std::min(past, finger.began - kSight);
  return past;
}

void Step() {
  const double now = Time::Real();
  RecentChanges::Update(now, OldestTapTime());
  for (auto* button : restingButtons) button->until = std::min(button->until, now + kRest);
  UpdateFinishedTaps(now);
  InterfaceCamera::GetMouse(0).position = Input::MousePosition();
  auto follow = [](int id, TouchPhase phase, Vector2 position, double time) {
    Finger& touch = touches[id];
    touch.id = id;
    touch.delta = phase == TouchPhase::Began ? Vector2(0) : position - touch.position;
    touch.position = lastPosition = position;
    if (phase == TouchPhase::Began) return Begin(touch, time);
    if (!touch.isDown) return;
    if (touch.delta != Vector2(0)) Move(touch);
    if (phase == TouchPhase::Ended || phase == TouchPhase::Cancelled)
      End(touch, phase == TouchPhase::Cancelled, time);
  };
  auto fingers = Input::Touches();  // a handler may change them
  // Sorts touches by the order of their events, as those of one frame may have the same time.
  std::ranges::stable_sort(fingers, {}, [](const Touch& touch) {
    return std::ranges::find_if(Input::Events(), [&](const InputEvent& event) {
      return event.kind == InputEvent::Kind::Touch && event.code == touch.finger &&
             event.phase == touch.phase;
    });
  });
  for (auto& touch : fingers) follow(touch.finger, touch.phase, touch.position, touch.time);
  for (int button : {1, 2}) {
    if (Input::MouseDown(button)) follow(-1 - button, TouchPhase::Began, Input::MousePosition(), now);
    if (Input::MouseUp(button))  // a quick click has both in one frame
      follow(-1 - button, TouchPhase::Ended, Input::MousePosition(), now);
    else if (Input::MouseHeld(button))
      follow(-1 - button, TouchPhase::Moved, Input::MousePosition(), now);
  }
  PressIfItStays(now);
  Hover();
  if (Input::Wheel() != 0)
    if (Node* list = ScrollViewAt(HitAt(Input::MousePosition())))
      list->Get<ScrollView>()->Scroll(Input::Wheel());
}

const bool joined = [] {
  World::On(World::Phase::Input, "the interface's touches", Step, 2);
  return true;
}();

}  // namespace

// Interface root

Vector2 InterfaceRoot::Size() {
  float aspect =
      static_cast<float>(std::max(Screen::Width(), 1)) / static_cast<float>(std::max(Screen::Height(), 1));
  if (aspect * kHeight >= kWidth) return {std::round(kHeight * aspect), kHeight};
  return {kWidth, std::round(kWidth / aspect)};
}
float InterfaceRoot::PixelSize() { return Size().y / static_cast<float>(std::max(Screen::Height(), 1)); }

void InterfaceRoot::Wake() { Update(); }
void InterfaceRoot::Update() {
  node->SetLocalScale(Vector3(2 / Size().y));  // interface cameras are two units high
  static float drawnFor = 0;
  if (std::exchange(drawnFor, PixelSize()) == PixelSize()) return;
  for (auto* label : Label::Live()) label->MarkChanged();  // glyphs are rasterised per pixel size
}

// Interface cameras

void InterfaceCamera::Wake() {
  if (node->Get<Camera>()) return;
  auto* camera = node->Add<Camera>();
  camera->orthographic = camera->layered = true;
  camera->size = 1;
  camera->nearClip = -10;
  camera->farClip = 10;
  camera->clear = CameraClear::Depth;
  camera->mask = 1 << (node->layer & 31);
  camera->order = 10 * node->layer;  // leaves room for other cameras between those of the interface
}

void InterfaceCamera::OnEnable() {
  cameras.push_back(this);
  std::stable_sort(cameras.begin(), cameras.end(), [](InterfaceCamera* a, InterfaceCamera* b) {
    auto order = [](InterfaceCamera* camera) { return camera->GetCamera() ? camera->GetCamera()->order : 0; };
    return order(a) > order(b);
  });
}
void InterfaceCamera::OnDisable() {
  std::erase(cameras, this);
  if (cameras.empty()) tapped.clear();
}

Maybe<InterfaceCamera> InterfaceCamera::Current() { return currentCamera.get(); }
Maybe<InterfaceTouch> InterfaceCamera::CurrentTouch() { return currentTouch; }
InterfaceTouch& InterfaceCamera::GetTouch(int id) {
  auto& touch = touches[id];
  touch.id = id;
  return touch;
}
Ref<Node> InterfaceCamera::TopMost(Vector2 screenPoint) { return HitAt(screenPoint).node; }
Ref<Node> InterfaceCamera::Hovered() { return hovered; }

Vector3 InterfaceCamera::LastTouch() {
  InterfaceCamera* camera = lastCamera ? lastCamera.get() : cameras.empty() ? nullptr : cameras.back();
  const auto eye = camera ? camera->GetCamera() : nullptr;
  return eye ? eye->ScreenToWorld(Vector3(lastPosition, 0)) : Vector3(0);
}

Maybe<InterfaceCamera> InterfaceCamera::For(const Node* node) {
  for (auto* camera : cameras)
    if (const auto eye = camera->GetCamera(); node && eye && eye->Sees(node->layer)) return camera;
  return nullptr;
}
Maybe<InterfaceCamera> InterfaceCamera::Find(const Node* node) {
  if (!node) return nullptr;
  if (const auto above = node->GetInParents<InterfaceCamera>()) return above;
  return node->GetInChildren<InterfaceCamera>();
}

void InterfaceCamera::Click(Node* target) {
  Handling handling(For(target), currentTouch);
  Send(target, LifeStep::OnClick);
}
void InterfaceCamera::Press(Node* target, bool down) {
  Handling handling(For(target), currentTouch);
  Send(target, LifeStep::OnPress, down);
}
void InterfaceCamera::Drag(Node* target, Vector2 pixels) {
  Handling handling(For(target), currentTouch);
  Send(target, LifeStep::OnDrag, pixels);
}

bool SecondTaps::WasForEarlierContent(int finger) { return touches[finger].isEarly; }
bool SecondTaps::MayMeanOtherRow(int finger) { return touches[finger].mayMeanOtherRow; }

void SecondTaps::AllowQuickTaps(Node* part) { part->GetOrAdd<QuickTapsMarker>(); }

void SecondTaps::RestAfterWindows(Node* button) { button->GetOrAdd<RestingButton>(); }

void SecondTaps::NoteWindowClosing(const Node* window) {
  if (window->GetInChildren<BoxCollider>()) lastClosing = Time::Frames();
  for (auto* button : restingButtons) {
    const auto eye = InterfaceCamera::For(button->node);
    const auto top =
        eye ? HitAt(Vector2(eye->GetCamera()->WorldToScreen(button->node->Position()))).node : nullptr;
    if (top && top->IsBelow(window)) button->until = kNotYetShown;
  }
}

void SecondTaps::Ignore() {
  if (!currentCamera || tapped.empty()) return;  // not in a tap: a key may have pressed the button
  tapped.back().met = nullptr;
  tapped.back().left = kNotYetShown;
}

bool SecondTaps::WouldTapBeAccepted(Vector2 point) {
  const Hit hit = HitAt(point);
  return !IsEarly(hit.node, point, Time::Real()) && !HasSlid(hit, Time::Real() - kSight);
}

bool SecondTaps::AcceptKeyPress(Node* target) {
  const double time = Input::KeyPressTime();
  const bool isEarly = IsEarly(target, kKeys, time) || RecentChanges::HasPriceChanged(target, time - kSight);
  tapped.push_back({kKeys, target, time, isEarly});
  if (!isEarly)
    for (auto* button : restingButtons) button->until = std::max(button->until, time + kRest);
  return !isEarly;
}
