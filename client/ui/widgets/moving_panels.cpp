/*
 * Moves nodes in two ways. MoveInterface binds its mover's callbacks to itself and hands the
 * mover's update to the host, which supplies the seconds; beginMoveWork runs inside the call that
 * starts a slide, endMoveWork in the update that ends it. MovePipeLine is a component with its own
 * Update, and works out its position afresh each time from the total seconds spent on the route.
 */
#include "client/ui/widgets/moving_panels.hpp"

CLASS(MoveHelper, Object);
METHODS(MoveHelper, curpos, ismove);
CLASS(MoveInterface, ChildWindow);
FIELDS(MoveInterface, _isenter);
METHODS(MoveInterface, isbusy);
CLASS(MovePipeLine, LuaBehaviour);

namespace {
constexpr float kSlideSeconds = 0.3f;
}

MoveHelper::MoveHelper(Node* root, VoidCallBack begin, VoidCallBack end)
    : root(root), onBegin(std::move(begin)), onEnd(std::move(end)) {}

void MoveHelper::Begin(Vector3 start, Vector3 end) {
  updates = 0;
  elapsed = 0;
  from = current = start;
  to = end;
  moving = true;
  // Runs with moving already true. It may release the panel's resources, but root must survive it,
  // as the next line moves it.
  if (onBegin) onBegin();
  root->SetLocalPosition(current);
}

void MoveHelper::enter() {
  SCRIPTED(MoveHelper, enter);
  Begin(right, rest);
}

void MoveHelper::leave() {
  SCRIPTED(MoveHelper, leave);
  Begin(rest, left);
}

void MoveHelper::update(Value seconds) {
  SCRIPTED(MoveHelper, update, seconds);
  if (moving && updates++ > 1) {
    // Tested before the time is added, so onEnd comes one update late: at 0.125 seconds an update,
    // two hold still, three move (0.125, 0.25, 0.375) and the sixth ends the slide.
    if (elapsed > kSlideSeconds) {
      moving = false;
      root->SetLocalPosition(current);
      if (onEnd) onEnd();
      return;
    }
    elapsed += seconds.To<float>();
    current = Lerp(from, to, elapsed / kSlideSeconds);
    root->SetLocalPosition(current);
  }
}

void MoveHelper::setPos(int side) {
  SCRIPTED(MoveHelper, setPos, side);
  root->SetLocalPosition(side < 0 ? left : side > 0 ? right : rest);
}

void MoveHelper::Reverse() {
  SCRIPTED(MoveHelper, Reverse);
  // A second call in a row changes nothing. A slide under way keeps the ends that Begin copied.
  if (!std::exchange(reversed, true)) std::swap(left, right);
}

void MoveHelper::Normal() {
  SCRIPTED(MoveHelper, Normal);
  if (std::exchange(reversed, false)) std::swap(left, right);
}

MoveInterface::MoveInterface(Node* panel, ChatInfo::ChatWindowUpdate* host)
    : ChildWindow(panel),
      host(host),
      mover(panel, {this, &MoveInterface::beginMoveWork}, {this, &MoveInterface::endMoveWork}) {
  if (host) host->AttachUpdate({&mover, &MoveHelper::update});
}

MoveInterface::~MoveInterface() {
  // The host may outlive the panel and would go on calling a mover that is gone.
  reflect::RunWithoutScripts("the end of a moving panel", [this] {
    if (auto* ticking = host.get()) ticking->DettachUpdate({&mover, &MoveHelper::update});
  });
}

void MoveInterface::Enter() {
  SCRIPTED(MoveInterface, Enter);
  // Set before the mover starts, since Begin calls beginMoveWork at once and that reads it.
  _isenter = true;
  mover.enter();
}

void MoveInterface::Leave() {
  SCRIPTED(MoveInterface, Leave);
  _isenter = false;
  mover.leave();
}

void MoveInterface::setPos(int side) {
  SCRIPTED(MoveInterface, setPos, side);
  mover.setPos(side);
}

void MoveInterface::Reverse() {
  SCRIPTED(MoveInterface, Reverse);
  mover.Reverse();
}

void MoveInterface::Normal() {
  SCRIPTED(MoveInterface, Normal);
  mover.Normal();
}

void MoveInterface::beginMoveWork() {
  SCRIPTED(MoveInterface, beginMoveWork);
  if (!_isenter) Destroy();  // releases its resources before sliding out
}

void MoveInterface::endMoveWork() {
  SCRIPTED(MoveInterface, endMoveWork);
  if (_isenter) return;
  if (auto* ticking = host.get()) ticking->DettachUpdate({&mover, &MoveHelper::update});
  ::Destroy(m_Root);
}

void MovePipeLine::Begin(Node* target, std::vector<Vector3> points, std::vector<float> seconds,
                         VoidCallBack finish, VoidCallBack tick) {
  SCRIPTED_STATIC(MovePipeLine, Begin, target, points, seconds, finish, tick);
  auto* mover = target->GetOrAdd<MovePipeLine>();
  mover->onFinish = finish;
  mover->onTick = tick;
  // Past this test both lists are equally long and not empty, which Work relies on.
  if (points.empty() || points.size() != seconds.size()) {
    if (finish) finish();
    return;
  }
  mover->points = points;
  mover->times = seconds;
  mover->consumed = 0;
  mover->working = true;
  mover->Work(0);
}

void MovePipeLine::Update() {
  // The flag is used up even when idle, so an old pause does not hold back a later route.
  const float seconds = std::exchange(ignoreNext, false) ? 0 : Time::Frame();
  if (!working) return;
  Work(seconds);
  if (onTick) onTick();
}

// With times 1, 2 and 0.5 and 1.5 seconds consumed, the first stretch takes 1, and the object
// stands at 0.5 / 2, a quarter of the way from the second point to the third.
void MovePipeLine::Work(float seconds) {
  consumed += seconds;
  float rest = consumed;
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (rest > times[i]) {
      rest -= times[i];
      continue;
    }
    const Vector3& next = points[std::min(i + 1, points.size() - 1)];
    // A stretch of 0 seconds gets here only with rest at 0; the 0.01 avoids 0 / 0.
    node->SetLocalPosition(Lerp(points[i], next, rest / (times[i] ? times[i] : 0.01f)));
    return;
  }
  node->SetLocalPosition(points.back());
  working = false;
  if (onFinish) onFinish();
}

// Set on pausing and resuming alike: the next Update counts no time, so the time away does not
// push the object along.
void MovePipeLine::OnPause(bool /*paused*/) { ignoreNext = true; }
