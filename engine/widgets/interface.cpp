#include "engine/widgets/interface.hpp"

#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/scroll_view.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/sprite.hpp"
#include "engine/widgets/toggle.hpp"

CLASS(InterfaceRoot, Component);
METHODS(InterfaceRoot, Size, PixelSize);
CLASS(InterfaceCamera, Component);
FIELDS(InterfaceCamera, eventMask, takesTouches);
METHODS(InterfaceCamera, GetCamera, Click, LastTouch);
CLASS(Listener, Component);
METHODS(ListRows, Refill, Name);
METHODS(SecondTaps, Ignore);
METHODS(Listener, SetClick, SetPress, SetDrag, AddClick, Get);

namespace {

std::vector<InterfaceCamera*> cameras;  // the front-most first
// What a tap means: what lay there when it began.
struct Meaning {
  Ref<Node> met;
  bool isOther = false;  // it has been filled anew since, as rows of lists are
  double seenAt = std::numeric_limits<double>::infinity();  // what has come there instead
};
struct Finger : InterfaceTouch {
  Ref<Node> list;  // a drag moves it, or one that it stands in
  Meaning means;
  bool isFelt = false;  // by what lies under it
  double began = 0;
};
std::map<int, Finger> touches;

// A tap that is over. The next one at its place, if it comes soon, means the same: the player could not yet
// see what has changed there.
struct Tapped {
  Meaning means;
  Vector2 place{0};
  double soon = 0;       // until then
  bool isDrawn = false;  // what has come of it
};
std::vector<Tapped> tapped;
InterfaceTouch* currentTouch = nullptr;
Ref<InterfaceCamera> currentCamera, lastCamera;
Vector2 lastPosition{0};
Ref<Node> hovered;

// How far a finger may slip in a tap, in layout units: lists want to scroll early, buttons forgive more.
constexpr float kSlipInList = 10, kSlip = 24;
// And how far, and for how many seconds, the taps of an impatient finger lie apart.
constexpr float kOnePlace = 40;
constexpr double kSoon = 0.4;
// So long it may go on tapping. Then it means what lies there now: who taps "Back" on and on wants to get
// home.
constexpr double kImpatience = 1;

// The event that is being handled, for as long as it is.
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
  for (; node; node = node->Parent())
    if (const auto panel = node->Get<Panel>(); panel && !panel->takesTaps) return false;
  return true;
}

void Send(Node* target, LifeStep step, const Value& argument = {}) {
  if (!target) return;
  const bool isRelease = step == LifeStep::OnPress && !argument.To<bool>();  // ends what a press has begun
  if (!isRelease && !TakesTaps(target)) return;
  std::vector<Ref<Component>> receivers(target->Components().begin(), target->Components().end());
  for (auto& receiver : receivers)
    if (receiver && receiver->IsActive()) receiver->TakeStep(step, argument);
}

// A plain object lies behind the widgets that it holds, and covers all others beside it when it holds none.
int DepthOf(const Node* node) {
  if (const auto widget = node->Get<Widget>()) return widget->Depth();
  int depth = std::numeric_limits<int>::max();
  for (auto* widget : node->AllInChildren<Widget>()) depth = std::min(depth, widget->Depth());
  return depth;
}

// Where a node stands among all of its panel, in the order in which they are drawn: for each widget above it
// and for itself the depth, then the way through the tree.
std::vector<int> Standing(const Node* node, const Node* panel) {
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

struct Hit {
  Ref<Node> node;
  InterfaceCamera* camera = nullptr;
  Vector3 place{0};  // in the world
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
      Matrix toLocal = glm::inverse(node->World());
      Vector3 from(toLocal * Vector4(ray.origin, 1)), along(toLocal * Vector4(ray.direction, 0));
      if (!(std::abs(along.z) >= 1e-12f)) continue;  // also what is scaled to nothing: no number
      Vector3 at = from + along * ((box->center.z - from.z) / along.z);
      if (std::abs(at.x - box->center.x) > box->size.x / 2 ||
          std::abs(at.y - box->center.y) > box->size.y / 2)
        continue;
      Vector3 world = node->ToWorld(at);
      if (!panel->IsInside(world)) continue;
      std::pair standing(panel->OrderOfContent(), Standing(node, panel->node));
      if (!best || standing > bestStanding) best = node, bestStanding = standing, bestPlace = world;
    }
    if (best) return {best, camera, bestPlace};
  }
  return {};
}

bool WantsDrags(const Node* node) {
  for (auto* component : node->Components()) {
    if (component->IsActive() && dynamic_cast<TakesDrags*>(component)) return true;
    if (auto* listener = dynamic_cast<Listener*>(component); listener && listener->onDrag.size()) return true;
  }
  return false;
}

// The list below a finger: the one that holds what takes the touch, or one before it whose rows take none.
Node* ListAt(const Hit& hit) {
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

struct Instrument : Component {};  // see SecondTaps::Allow
CLASS(Instrument, Component);

// Where nothing has changed, each tap stands for itself: keys, steppers and switches lie close together.
Meaning MeaningOf(Vector2 place, const Ref<Node>& hit, double time) {
  if (hit && hit->Get<Instrument>()) return {hit};
  const auto before = std::find_if(tapped.rbegin(), tapped.rend(), [&](const Tapped& each) {
    return time < each.soon && time < each.means.seenAt &&
           glm::distance(place, each.place) * InterfaceRoot::PixelSize() < kOnePlace;
  });
  if (before == tapped.rend()) return {hit};
  const Ref<Node>& met = before->means.met;
  if (HitAt(before->place).node != met) return before->means;
  const bool isNextSwitch = hit && hit != met && hit->Get<Toggle>() && met && met->Get<Toggle>();
  return before->means.isOther && !isNextSwitch ? before->means : Meaning{hit};
}

void Press(Finger& touch) {
  touch.isFelt = true;
  Handling handling(touch.camera.get(), &touch);
  Send(touch.pressed.get(), LifeStep::OnPress, true);
}

void Begin(Finger& touch, double time) {
  Hit hit = HitAt(touch.position);
  touch.isDown = true;
  touch.isDrag = false;
  touch.moved = Vector2(0);
  touch.pressed = touch.current = hit.node;
  touch.list = hit.node && !WantsDrags(hit.node.get()) ? ListAt(hit) : nullptr;
  touch.camera = hit.camera;
  touch.scrolls = nullptr;
  touch.stopsList = touch.isFelt = false;
  touch.began = time;
  touch.means = MeaningOf(touch.position, hit.node, time);
  touch.means.isOther |= !TakesTaps(hit.node.get());  // as yet: it has just come
  if (hit.camera) lastCamera = hit.camera;
  if (!hit.node) return;
  Handling handling(hit.camera, &touch);
  EachScrollView(touch.list.get(), [&](ScrollView* view) {
    touch.stopsList |= view->IsFast();
    view->Press(true);
  });
  if (touch.means.met == hit.node) Press(touch);
}

// What has come under an impatient finger feels it when it stays or moves: some things answer a mere press.
void PressIfItStays(double now) {
  for (auto& [id, touch] : touches)
    if (touch.isDown && touch.pressed && !touch.isFelt && now > touch.began + kSoon) Press(touch);
}

void Move(Finger& touch) {
  touch.moved += touch.delta;
  touch.current = HitAt(touch.position).node;
  Node* pressed = touch.pressed.get();
  if (!pressed) return;
  Handling handling(touch.camera.get(), &touch);
  Vector2 delta = touch.delta;
  bool wants = WantsDrags(pressed);
  if (!touch.isDrag) {
    ScrollView* nearest = nullptr;  // that moves the way the finger does, or the first one
    bool isAcross = std::abs(touch.moved.x) > std::abs(touch.moved.y);
    if (!wants)
      EachScrollView(touch.list.get(), [&](ScrollView* view) {
        bool fits = isAcross ? view->CanMoveHorizontally() : view->CanMoveVertically();
        if (!nearest || (fits && !(isAcross ? nearest->CanMoveHorizontally() : nearest->CanMoveVertically())))
          nearest = view;
      });
    float slip = (wants ? 2 : nearest ? kSlipInList : kSlip) / InterfaceRoot::PixelSize();
    if (glm::length(touch.moved) < slip) return;
    touch.isDrag = true;
    touch.scrolls = nearest;
    delta = touch.moved;
    if (!touch.isFelt) Press(touch);
  }
  if (touch.scrolls) touch.scrolls->Drag(delta);
  Send(touch.pressed.get(), LifeStep::OnDrag, delta);
}

// What tells one row of a list from another. Numbers that stand alone or as in "x3", a stock or a time, may
// count on.
std::string LookOf(const Node* row) {
  auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  auto isLetter = [](char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; };
  std::string look;
  for (auto* sprite : row->AllInChildren<Sprite>()) look += sprite->SpriteName() + '\n';
  for (auto* label : row->AllInChildren<Label>()) {
    look += '\n';
    for (char c : label->Text())
      if (!isDigit(c) || isDigit(look.back()) || (isLetter(look.back()) && isLetter(look[look.size() - 2])))
        look += c;
  }
  return look;
}

struct ShownInRow : Component {
  std::string name;  // see ListRows::Name
};
CLASS(ShownInRow, Component);

// Of the taps on the row that are under way, or may be followed by another.
std::vector<Meaning*> MeaningsOn(const Node* row) {
  std::vector<Meaning*> found;
  auto look = [&](Meaning& means) {
    if (means.met && means.met->IsBelow(row)) found.push_back(&means);
  };
  for (auto& [id, touch] : touches) look(touch.means);
  for (auto& each : tapped) look(each.means);
  return found;
}

// Long lists hide the rows that they keep for later so.
bool IsShrunkAway(const Node* node) { return glm::determinant(glm::mat3(node->World())) == 0; }

// By what has opened since, as a box may under a finger that rests.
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
  const Meaning means = std::exchange(touch.means, {});
  const bool isTap = !cancelled && !touch.isDrag && !touch.stopsList;
  if (isTap) tapped.push_back({means, touch.position, time + kSoon});
  Handling handling(touch.camera.get(), &touch);
  // Also when what was pressed has gone: a list that is held neither springs back nor moves on.
  EachScrollView(touch.list.get(), [](ScrollView* view) { view->Press(false); });
  Node* pressed = touch.pressed.get();
  if (!pressed) return;
  const bool clicks = isTap && touch.pressed == means.met && !means.isOther &&
                      touch.current == touch.pressed && !IsShrunkAway(pressed) && !IsCovered(touch);
  if (touch.isFelt) Send(pressed, LifeStep::OnPress, false);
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

// A long frame, as when much opens, leaves the player with the old picture until its end.
void ForgetTaps(double now) {
  for (auto& each : tapped) {
    if (!std::exchange(each.isDrawn, true)) each.soon = std::max(each.soon, now);
    each.means.seenAt = std::min(each.means.seenAt, now + kImpatience);
  }
  std::erase_if(tapped, [&](const Tapped& each) { return each.soon < now - kSoon; });
}

void Step() {
  const double now = Time::Real();
  ForgetTaps(now);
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
  // Whoever strikes with both hands has both down at once. All that comes within a frame may bear one time.
  std::ranges::stable_sort(fingers, {}, [](const Touch& touch) {
    return std::ranges::find_if(Input::Events(), [&](const InputEvent& event) {
      return event.kind == InputEvent::Kind::Touch && event.code == touch.finger &&
             event.phase == touch.phase;
    });
  });
  for (auto& touch : fingers) follow(touch.finger, touch.phase, touch.position, touch.time);
  for (int button : {1, 2}) {
    if (Input::MouseDown(button))
      follow(-1 - button, TouchPhase::Began, Input::MousePosition(), now);
    else if (Input::MouseUp(button))
      follow(-1 - button, TouchPhase::Ended, Input::MousePosition(), now);
    else if (Input::MouseHeld(button))
      follow(-1 - button, TouchPhase::Moved, Input::MousePosition(), now);
  }
  PressIfItStays(now);
  Hover();
  if (Input::Wheel() != 0)
    if (Node* list = ListAt(HitAt(Input::MousePosition()))) list->Get<ScrollView>()->Scroll(Input::Wheel());
}

const bool joined = [] {
  World::On(World::Phase::Input, "the interface's touches", Step, 2);
  return true;
}();

}  // namespace

// The root

Vector2 InterfaceRoot::Size() {
  float aspect =
      static_cast<float>(std::max(Screen::Width(), 1)) / static_cast<float>(std::max(Screen::Height(), 1));
  if (aspect * kHeight >= kWidth) return {std::round(kHeight * aspect), kHeight};
  return {kWidth, std::round(kWidth / aspect)};
}
float InterfaceRoot::PixelSize() { return Size().y / static_cast<float>(std::max(Screen::Height(), 1)); }

void InterfaceRoot::Wake() { Update(); }
void InterfaceRoot::Update() {
  node->SetLocalScale(Vector3(2 / Size().y));  // cameras of the interface see two units
  static float drawnFor = 0;
  if (std::exchange(drawnFor, PixelSize()) == PixelSize()) return;
  for (auto* label : Label::Live()) label->MarkChanged();  // letters are drawn for the screen's pixels
}

// Cameras

void InterfaceCamera::Wake() {
  if (node->Get<Camera>()) return;
  auto* camera = node->Add<Camera>();
  camera->orthographic = camera->layered = true;
  camera->size = 1;
  camera->nearClip = -10;
  camera->farClip = 10;
  camera->clear = CameraClear::Depth;
  camera->mask = 1 << (node->layer & 31);
  camera->order = 10 * node->layer;  // others find room between them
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

void ListRows::Refill(Node* row, const Callback<void()>& fill) {
  const Ref<Node> kept = row;  // filling may end it
  if (MeaningsOn(row).empty()) return fill();
  const std::string before = LookOf(row);
  fill();
  if (!kept || LookOf(row) == before) return;
  for (auto* means : MeaningsOn(row)) means->isOther |= !means->met->GetInParents<ShownInRow>();
}

void ListRows::Name(Node* part, const std::string& shown) {
  if (std::exchange(part->GetOrAdd<ShownInRow>()->name, shown) != shown) Renew(part);
}

void ListRows::Renew(const Node* part) {
  for (auto* means : MeaningsOn(part)) means->isOther = true;
}

bool SecondTaps::MeansOther(int finger) {
  const Finger& touch = touches[finger];
  return touch.means.isOther || touch.means.met != touch.pressed;
}

void SecondTaps::Allow(Node* part) { part->GetOrAdd<Instrument>(); }

void SecondTaps::Ignore() {
  if (currentTouch && !tapped.empty()) tapped.back().means.isOther = true;
}

bool SecondTaps::GoOn() {
  return std::ranges::any_of(tapped, [](auto& each) { return Time::Real() < each.soon; });
}
