/*
 * Runs time-based changes of nodes from one list, advanced in the world's Animate phase. A factory
 * such as Move stores a `begin` function there and returns a handle to the same shared state, so
 * chained calls can still set delay, easing or queueing. Once the delay is over, `begin` reads the
 * start values and returns `step`, which then receives the eased progress. Ending or stopping a
 * tween sets `over`, and the next pass removes it from the list. Callbacks given to Then run on a
 * normal end, not when a tween is stopped or replaced.
 */
#include "engine/animation/tween.hpp"

#include "engine/objects/world.hpp"

// Two tweens of a node with the same value compete, and the older one yields; Other is exempt.
enum class TweenedProperty { Place, Rotation, Scale, Alpha, Other };

struct Tween::Running {
  Ref<Node> node;
  TweenedProperty moves = TweenedProperty::Other;
  // Deferring this lets a delayed or queued tween start from where the node is by then.
  std::function<std::function<void(float)>(Node&)> begin;  // reads the start values; returns `step`
  std::function<void(float)> step;
  float seconds = 0, delay = 0, time = 0;
  Ease ease = Ease::Default;
  Repeat repeat = Repeat::Once;
  // Weak, so a tween that has been destroyed counts as ended and chains do not keep each other
  // alive.
  std::vector<std::weak_ptr<Running>> before;  // a queued tween starts once these have ended
  std::vector<Callback<void()>> finished;
  bool over = false;
};

namespace {

std::vector<std::shared_ptr<Tween::Running>> tweens;

void End(Tween::Running& tween) {
  // Set first, so that a callback asking IsRunning no longer finds this tween. The exchange
  // empties the list before the callbacks run, so none can run twice.
  tween.over = true;
  for (auto& callback : std::exchange(tween.finished, {}))
    RunGuarded("the end of a movement", [&] { callback(); });
}

// Ends running tweens of the same property and object, without callbacks, as two would fight over it.
void EndReplacedTweens(const Tween::Running& tween) {
  if (tween.moves == TweenedProperty::Other) return;
  // A filled `step` means that the other tween has begun; those still delayed or queued are left
  // alone.
  for (auto& other : tweens)
    if (other.get() != &tween && other->step && other->moves == tween.moves && other->node == tween.node)
      other->over = true;
}

void Advance(Tween::Running& tween, float seconds) {
  Node* node = tween.node.get();
  // A node that is gone or hidden ends the tween without its callbacks.
  if (!node || !node->IsActive()) {
    tween.over = true;
    return;
  }
  tween.time += seconds;
  // Below zero while the delay lasts. Time beyond the delay counts as progress, so no part of a
  // frame is lost.
  float time = tween.time - tween.delay;
  if (time < 0) return;
  if (!tween.step) {
    // AdvanceAll has done this for tweens without a delay; delayed ones take over here, when they
    // really begin.
    EndReplacedTweens(tween);
    tween.step = tween.begin(*node);
  }
  // A duration of zero goes straight to the end.
  float part = tween.seconds > 0 ? time / tween.seconds : 1;
  bool ends = tween.repeat == Tween::Repeat::Once && part >= 1;
  if (ends) {
    part = 1;
  } else if (part >= 1) {
    float round = std::floor(part);
    part -= round;
    // Odd rounds run backwards: 1.25 is round 1 with 0.25 left and gives 0.75, while 2.25 gives
    // 0.25.
    if (tween.repeat == Tween::Repeat::BackAndForth && std::fmod(round, 2.0f) > 0.5f) part = 1 - part;
  }
  tween.step(Eased(tween.ease, part));
  // Callbacks come after the last step, so they see the node at its target.
  if (ends) End(tween);
}

bool IsWaiting(const std::shared_ptr<Tween::Running>& tween) {
  return std::any_of(tween->before.begin(), tween->before.end(), [](auto& other) {
    auto earlier = other.lock();
    return earlier && !earlier->over;
  });
}

void AdvanceAll() {
  // Callbacks may start tweens and so change `tweens` during the loop. The copy keeps iteration
  // valid, and new tweens get their first step in the next pass.
  auto running = tweens;
  // Waiting is decided before anything moves, so a queued tween begins in the pass after its
  // predecessors end. Its time stands still until then, so its delay counts from that moment.
  std::erase_if(running, IsWaiting);
  for (auto& tween : running)  // before any of them moves: replaced tweens must not run callbacks
    if (!tween->over && !tween->step && tween->delay <= 0) EndReplacedTweens(*tween);
  for (auto& tween : running)
    if (!tween->over) RunGuarded("a movement", [&] { Advance(*tween, Time::Frame()); });
  std::erase_if(tweens, [](auto& tween) { return tween->over; });
}

Tween Start(Node* node, TweenedProperty moves, float seconds,
            std::function<std::function<void(float)>(Node&)> begin) {
  static const bool joined = (World::On(World::Phase::Animate, "movements", AdvanceAll), true);
  static_cast<void>(joined);
  auto tween = std::make_shared<Tween::Running>();
  tween->node = node;
  tween->moves = moves;
  tween->seconds = seconds;
  tween->begin = std::move(begin);
  tweens.push_back(tween);
  return Tween(tween);
}

void MoveTo(const Ref<Node>& node, const Vector3& to, bool local) {
  if (Node* moved = node.get()) local ? moved->SetLocalPosition(to) : moved->SetPosition(to);
}

std::function<void(float)> RotationStep(Node& node, const Quaternion& to, bool local) {
  Quaternion from = local ? node.LocalRotation() : node.Rotation();
  // The lambda outlives this call, so it holds a Ref to the node and copies of both rotations.
  return [node = Ref<Node>(&node), from, to, local](float t) {
    Quaternion now = glm::slerp(from, to, t);
    local ? node->SetLocalRotation(now) : node->SetRotation(now);
  };
}

void FindFadeable(Node& node, std::vector<std::pair<Ref<Component>, float>>& found) {
  bool deeper = true;
  for (auto* component : node.Components())
    if (auto* fadeable = dynamic_cast<Fadeable*>(component)) {
      found.emplace_back(component, fadeable->GetAlpha());
      // Where a component already passes its alpha on to child nodes, going deeper would fade the
      // children twice.
      deeper &= !fadeable->FadesChildren();
    }
  if (deeper)
    for (auto* child : node.Children()) FindFadeable(*child, found);
}

}  // namespace

float Eased(Ease ease, float t) {
  float left = 1 - t;
  switch (ease) {
    case Ease::Linear:
      return t;
    case Ease::Default:
    case Ease::OutQuad:
      return 1 - left * left;
    case Ease::OutQuart:
      return 1 - left * left * left * left;
    case Ease::OutBack:
      // Passes the target and comes back: t = 0.5 gives about 1.088, t = 1 gives exactly 1.
      return 1 - left * left * (2.70158f * left - 1.70158f);
    case Ease::InOut:
      return t * t * (3 - 2 * t);
  }
  return t;
}

Tween Tween::Move(Node* node, Vector3 to, float seconds, bool local) {
  return Start(node, TweenedProperty::Place, seconds, [=](Node& moved) {
    Vector3 from = local ? moved.LocalPosition() : moved.Position();
    return
        [node = Ref<Node>(&moved), from, to, local](float t) { MoveTo(node, from + (to - from) * t, local); };
  });
}

// The points are the whole curve, so the node jumps to the first one at the start. Those in
// between pull the path without being reached in general: for 0, 4, 4 at t = 0.5, the rounds give
// 2, 4 and then 3.
Tween Tween::MoveAlong(Node* node, std::vector<Vector3> points, float seconds, bool local) {
  return Start(node, TweenedProperty::Place, seconds, [=](Node& moved) {
    return [node = Ref<Node>(&moved), points, local](float t) {
      auto left = points;  // de Casteljau's algorithm
      for (std::size_t count = left.size(); count > 1; --count)
        for (std::size_t i = 0; i + 1 < count; ++i) left[i] += (left[i + 1] - left[i]) * t;
      if (!left.empty()) MoveTo(node, left[0], local);
    };
  });
}

// `seconds[i]` is the time for the way to `points[i]`, as the node's own position is put in front
// when the tween begins.
Tween Tween::MoveThrough(Node* node, std::vector<Vector3> points, std::vector<float> seconds, bool local) {
  float whole = 0;
  for (float leg : seconds) whole += leg;
  return Start(node, TweenedProperty::Place, whole,
               [=](Node& moved) {
                 auto all = points;
                 all.insert(all.begin(), local ? moved.LocalPosition() : moved.Position());
                 return [node = Ref<Node>(&moved), all, seconds, whole, local](float t) {
                   float time = t * whole;
                   // Takes off whole legs until the time falls within one. With legs of 1 and 3
                   // seconds, t = 0.5 is 2 seconds, which leaves 1 of 3 for the second leg. The
                   // last leg accepts any remainder, so rounding cannot leave the node without a
                   // position.
                   for (std::size_t leg = 0; leg + 1 < all.size() && leg < seconds.size();
                        time -= seconds[leg++])
                     if (time <= seconds[leg] || leg + 2 == all.size() || leg + 1 == seconds.size())
                       return MoveTo(node,
                                     Lerp(all[leg], all[leg + 1], seconds[leg] > 0 ? time / seconds[leg] : 1),
                                     local);
                 };
               })
      .With(Ease::Linear);
}

Tween Tween::Turn(Node* node, Vector3 angles, float seconds, bool local) {
  return Start(node, TweenedProperty::Rotation, seconds,
               [=](Node& moved) { return RotationStep(moved, FromEuler(angles), local); });
}
Tween Tween::LookAt(Node* node, Vector3 point, float seconds) {
  Vector3 way = node->Position();
  return Start(node, TweenedProperty::Rotation, seconds,
               [=](Node& moved) { return RotationStep(moved, LookRotation(point - way), false); });
}
Tween Tween::Scale(Node* node, Vector3 to, float seconds) {
  return Start(node, TweenedProperty::Scale, seconds, [=](Node& moved) {
    return [node = Ref<Node>(&moved), from = moved.LocalScale(), to](float t) {
      node->SetLocalScale(from + (to - from) * t);
    };
  });
}

Tween Tween::Fade(Node* node, float alpha, float seconds) {
  return Start(node, TweenedProperty::Alpha, seconds, [=](Node& moved) {
    // Each component fades from its own alpha. The list is made once at the start, so children
    // added later do not take part.
    std::vector<std::pair<Ref<Component>, float>> found;
    FindFadeable(moved, found);
    return [found, alpha](float t) {
      for (auto& [component, from] : found)
        if (auto* fadeable = dynamic_cast<Fadeable*>(component.get()))
          fadeable->SetAlpha(from + (alpha - from) * t);
    };
  });
}

Tween Tween::Run(Node* node, float seconds, std::function<void(float)> step) {
  // The caller's function serves as `step` directly, as there are no start values to read.
  return Start(node, TweenedProperty::Other, seconds, [step = std::move(step)](Node&) { return step; });
}

Tween& Tween::After(float seconds) { return running->delay = seconds, *this; }
Tween& Tween::With(Ease ease) { return running->ease = ease, *this; }
Tween& Tween::Repeated(Repeat repeat) { return running->repeat = repeat, *this; }
Tween& Tween::Queued() {
  // Waits for every tween of the node still in the list, also delayed ones. Leaving out `running`
  // matters, as a tween waiting for itself would never start.
  for (auto& tween : tweens)
    if (tween != running && tween->node == running->node && !tween->over) running->before.push_back(tween);
  return *this;
}
Tween& Tween::Then(Callback<void()> finished) {
  return running->finished.push_back(std::move(finished)), *this;
}
void Tween::Stop() { running->over = true; }
bool Tween::IsRunning() const { return !running->over; }

void Tween::Stop(Node* node) {
  // Marks without erasing, so it can be called from a callback while a pass is under way.
  for (auto& tween : tweens)
    if (tween->node == Ref<Node>(node)) tween->over = true;
}
bool Tween::IsRunning(const Node* node) {
  return std::any_of(tweens.begin(), tweens.end(),
                     [&](auto& tween) { return tween->node.get() == node && !tween->over; });
}
