/*
 * Plays the states of a controller on a tree of nodes. Enabled animators stand in one shared list,
 * which the world's Animate phase walks every frame. Each step moves the time of the current state
 * and of the one being faded in, raises the clip events passed on the way, ends or starts a fade
 * and writes the mixed pose. Events can call back into the animator, so its state is checked again
 * after each move.
 */
#include "engine/animation/animator.hpp"

#include <pugixml.hpp>

#include "engine/base/missing.hpp"
#include "engine/objects/world.hpp"

CLASS(Animator, Component);
FIELDS(Animator, controller, speed, start);
MAY_BE_NONE(Animator, controller);
METHODS(Animator, GetController, SetController, Play, CrossFade, Stop, HasState, State, IsPlaying,
        NormalizedTime, Length, NextLength, ClipCount);
MAY_BE_NONE(Animator, SetController, 1);

namespace {

// Plain pointers to the enabled animators: OnEnable adds and OnDisable must remove, or AdvanceAll
// would reach a dead one.
std::vector<Animator*> active;

// Finds a state by name. Logs an unknown one, unless there is no controller.
const AnimationController::State* StateOf(const AnimationController* controller, const std::string& name) {
  if (!controller || name.empty()) return nullptr;
  auto* state = controller->Find(name);
  if (!state) Missing::Report("animation state", name + " in " + controller->path);
  return state;
}

const bool reader = Assets::AddReader<AnimationController>([](const std::string&, std::string bytes) {
  pugi::xml_document document;
  auto parsed = document.load_buffer(bytes.data(), bytes.size());
  auto root = document.child("controller");
  if (!parsed || !root) throw std::runtime_error("no controller: " + std::string(parsed.description()));
  auto controller = std::make_shared<AnimationController>();
  for (auto element : root.children()) {
    if (element.name() == std::string_view("include")) {  // copies another controller's states
      auto other = Assets::Find<AnimationController>(element.attribute("controller").value());
      if (!other)
        throw std::runtime_error(
            Format("there is no controller {0}", element.attribute("controller").value()));
      controller->states.insert(controller->states.end(), other->states.begin(), other->states.end());
      // The first state comes from the root's default attribute if there is one, else from the
      // last include, else from the first state in the list.
      controller->first = other->first;
      continue;
    }
    AnimationController::State state;
    state.name = element.attribute("name").value();
    state.clip = Assets::Find<AnimationClip>(element.attribute("clip").value());
    if (!state.clip)
      throw std::runtime_error(Format("there is no clip {0}", element.attribute("clip").value()));
    state.speed = element.attribute("speed").as_float(1);
    // The clip's own setting holds unless the state overrides it.
    state.loop = element.attribute("loop").as_bool(state.clip->loop);
    state.next = element.attribute("next").value();
    state.fadeToNext = element.attribute("fade").as_float(0.2f);
    controller->states.push_back(std::move(state));
  }
  if (auto first = root.attribute("default")) controller->first = first.value();
  if (controller->first.empty() && !controller->states.empty())
    controller->first = controller->states[0].name;
  return controller;
});

}  // namespace

const AnimationController::State* AnimationController::Find(std::string_view name) const {
  for (auto state = states.rbegin(); state != states.rend(); ++state)  // later states override included ones
    if (state->name == name) return &*state;
  return nullptr;
}

void Animator::AdvanceAll() {
  // Goes by index and asks for the size each time, because an event may enable another animator.
  // The list then grows, which would invalidate iterators.
  for (std::size_t i = 0; i < active.size(); ++i) {
    Animator* animator = active[i];
    if (animator->current.state) animator->Advance(Time::Frame());  // after Stop(), the pose stays
  }
}

void Animator::OnEnable() {
  // A static local is initialized once, so the first animator enabled registers the walk for all
  // of them.
  static const bool joined = (World::On(World::Phase::Animate, "animation", AdvanceAll), true);
  static_cast<void>(joined);
  active.push_back(this);
  current = next = {};
  PlayFirst();
}
void Animator::PlayFirst() {
  if (controller) Play(HasState(start) ? start : controller->first);
}
void Animator::OnDisable() { std::erase(active, this); }

void Animator::SetController(std::shared_ptr<AnimationController> value) {
  // Both point into the states of the old controller. On an inactive object nothing is played now,
  // as OnEnable will start the new controller.
  current = next = {};
  controller = std::move(value);
  if (IsActive()) PlayFirst();
}

void Animator::Play(std::string state, float offset) {
  auto* found = StateOf(controller.get(), state);
  if (!found) return;
  // The last value keeps the controller alive for as long as its state is played, even if
  // SetController replaces it. The 1 is a speed for this playing only, which Move multiplies by
  // the state's and the animator's.
  current = {found, offset, 1, true, controller};
  next = {};
}

void Animator::CrossFade(std::string state, float seconds, float offset, float stateSpeed) {
  auto* found = StateOf(controller.get(), state);
  if (!found) return;
  pose.StartFade();
  // When a running fade is interrupted, the new one starts from the saved mixture, since starting
  // from either state alone would make the figure jump. If no time has passed since the last call,
  // only the target is replaced and the source stays.
  if (next.state && faded > 0) {
    current = next;
    fadesFromKept = true;
  } else if (!next.state) {
    fadesFromKept = false;
  }
  next = {found, offset, stateSpeed, true, controller};
  faded = 0;
  fadeLength = seconds;
  // With nothing to fade from, or no time to do it, the state starts at once. This also keeps
  // Apply from dividing by a fadeLength of 0.
  if (!current.state || seconds <= 0) current = std::exchange(next, {});
}

void Animator::Stop() { current = next = {}; }
bool Animator::HasState(std::string_view state) const { return controller && controller->Find(state); }
std::string Animator::State() const {
  auto* state = next.state ? next.state : current.state;
  return state ? state->name : "";
}
bool Animator::IsPlaying() const {
  return current.state && (next.state || current.state->loop || current.time < current.Length());
}
float Animator::NormalizedTime() const { return current.Length() > 0 ? current.time / current.Length() : 0; }
float Animator::Length() const { return current.Length(); }
float Animator::NextLength() const { return next.Length(); }
int Animator::ClipCount() const { return controller ? static_cast<int>(controller->states.size()) : 0; }

// Time within the clip: loops, or stays at the end.
static float TimeInClip(const AnimationController::State& state, float time) {
  float length = state.clip->length;
  // For a clip of 2 seconds, time 5 gives 1 in a loop and 2 otherwise.
  return state.loop && length > 0 ? std::fmod(time, length) : std::min(time, length);
}

void Animator::Move(Playing& playing, float seconds) {
  auto owner = playing.owner;  // kept alive: an event may replace it
  const auto& state = *playing.state;
  float before = playing.time, length = state.clip->length;
  playing.time += seconds * speed * playing.speed * state.speed;
  if (std::exchange(playing.fresh, false)) before -= 0.001f;  // so that events at time 0 run, too
  if (state.clip->events.empty() || length <= 0) return;
  // Held separately, because an event may clear `playing` while the clip's events are still being
  // gone through.
  auto clip = state.clip;
  // Events are raised relative to the start of the current round. In a loop of 2 seconds, a step
  // from 3.9 to 4.2 has its round at 2 and raises 1.9 to 2.2; the second call then covers the new
  // round up to 0.2, starting below 0 to include events at time 0. The max keeps a fresh start,
  // slightly below 0, from counting as round -1.
  float now = playing.time, round = state.loop ? std::floor(std::max(before, 0.0f) / length) * length : 0;
  Pose::RaiseEvents(*node, *clip, before - round, now - round);
  if (state.loop && now - round >= length) Pose::RaiseEvents(*node, *clip, -1, now - round - length);
}

void Animator::Advance(float seconds) {
  Move(current, seconds);
  // An event in the move may have called Stop.
  if (!current.state) return;
  if (next.state) {
    Move(next, seconds);
    faded += seconds;
    // Checks next again, since an event may have ended the fade; current would otherwise be
    // replaced by nothing.
    if (faded >= fadeLength && next.state) current = std::exchange(next, {});
  } else if (!current.state->loop && !current.state->next.empty() && current.time >= current.Length()) {
    CrossFade(current.state->next, current.state->fadeToNext);
  }
  Apply();
}

void Animator::Sample() {
  // Moves no time and raises no events, so it can show a state right after Play, before the next
  // frame.
  if (current.state) Apply();
}

void Animator::Apply() {
  if (!current.state) return;
  pose.SetRoot(node);
  pose.Begin();
  if (next.state && fadesFromKept)
    pose.AddSaved();
  else
    pose.Add(current.state->clip, TimeInClip(*current.state, current.time));
  // Mixed over the source added above, so the order matters. After 0.05 of 0.2 seconds the new
  // state weighs 0.25.
  if (next.state) pose.Add(next.state->clip, TimeInClip(*next.state, next.time), Clamp01(faded / fadeLength));
  pose.Write(true);
}
