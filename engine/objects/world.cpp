/*
 * Runs the program frame by frame and keeps the list of scenes. Frame takes the calls posted by
 * other threads, starts new components, then runs the registered steps of each phase between the
 * components' own updates, and removes destroyed objects at two points. A component first waits in
 * `starting`; once started, RegisterForUpdates puts it on the lists of the updates it asks for.
 * Only `posted` has a lock, so everything except Post belongs on the main thread.
 */
#include "engine/objects/world.hpp"

#include "engine/base/time.hpp"

void RunDelayedCalls();

namespace {

struct Step {
  std::string name;
  std::function<void()> run;
  int order;
};
std::vector<Step> steps[7];

// `updating` is indexed by the value of LifeStep, which is also the bit number in a component's
// `updates`.
std::vector<Ref<Component>> starting, updating[3];
std::vector<std::function<void()>> posted;
std::mutex postedMutex;
double unstepped = 0;
bool isPaused = false, resumed = true;

// The persistent scene stays at index 0, so loops that remove scenes stop at 1. The last entry is
// the running scene.
std::vector<std::unique_ptr<Scene>>& AllScenes() {
  static std::vector<std::unique_ptr<Scene>> scenes;
  if (scenes.empty()) scenes.push_back(std::make_unique<Scene>(""));  // the persistent scene
  return scenes;
}

void Run(World::Phase phase) {
  auto& list = steps[static_cast<int>(phase)];
  for (std::size_t i = 0; i < list.size(); ++i) RunGuarded(list[i].name, list[i].run);
}

// Collects first, because a step may change the tree or destroy components; each Ref is checked
// again right before its call.
void RunStepOnAll(LifeStep step, const Value& argument = {}) {
  std::vector<Ref<Component>> all;
  for (auto& scene : World::Scenes())
    for (auto* root : scene->Roots())
      for (auto* component : root->AllInChildren<Component>()) all.push_back(component);
  for (auto& component : all)
    if (component && component->IsActive()) component->RunStep(step, argument);
}

}  // namespace

void World::On(Phase phase, std::string name, std::function<void()> step, int order) {
  auto& list = steps[static_cast<int>(phase)];
  // Steps of equal order run as registered: with 0, 0, 5 in the list, another 0 goes before the 5.
  auto after = std::find_if(list.begin(), list.end(), [&](const Step& other) { return other.order > order; });
  list.insert(after, {std::move(name), std::move(step), order});
}

void World::RegisterForUpdates(Component* component) {
  if (!component->started) return starting.push_back(component);
  for (int i = 0; i < 3; ++i) {
    if (!(component->updates >> i & 1)) continue;
    // A component that was hidden and shown between two updates is still on the list, and would run twice.
    std::ranges::replace(updating[i], Ref<Component>(component), Ref<Component>());
    // The old entry was blanked, not erased, since a running update pass walks this list by index.
    updating[i].push_back(component);
  }
}

void World::Frame(double seconds) {
  constexpr double kLongestFrame = 5;
  const bool stoodStill = seconds > kLongestFrame;
  // The computer has slept. Desktop programs are not notified of that; phones call Pause themselves.
  if (stoodStill && !isPaused && !resumed) {
    Pause(true);
    Pause(false);
  }
  if (std::exchange(resumed, false) || stoodStill) seconds = 0;
  Time::frameUnscaled = static_cast<float>(seconds);
  Time::frame = static_cast<float>(seconds * Time::scale);
  Time::game += seconds * Time::scale;
  ++Time::frames;

  std::vector<std::function<void()>> calls;
  {
    std::scoped_lock lock(postedMutex);
    // The calls run after the lock is released, so one that posts again does not deadlock; its new
    // call waits for the next frame.
    calls.swap(posted);
  }
  for (auto& call : calls) RunGuarded("a call from another thread", call);
  Run(Phase::Input);

  // Components added by a Start start too, but endless chains go on in the next frame.
  auto start = [] {
    constexpr int kRounds = 100;
    for (int round = 0; round < kRounds && !starting.empty(); ++round)
      for (auto& entry : std::exchange(starting, {})) {
        Component* component = entry.get();
        if (!component || component->started || !component->running) continue;
        // Set before Start runs, so that a registration made meanwhile goes to the update lists,
        // not back to `starting`.
        component->started = true;
        component->RunStep(LifeStep::Start);
        if (component->running) RegisterForUpdates(component);
      }
  };
  start();

  auto update = [](LifeStep step) {
    const int kind = static_cast<int>(step);
    auto& list = updating[kind];
    // Components registered during the pass land behind `count` and run from the next pass. With 5
    // entries, 2 dropped and 1 added, `kept` ends at 3, entries 3 and 4 are erased, and the new
    // one moves to index 3.
    std::size_t kept = 0, count = list.size();
    for (std::size_t i = 0; i < count; ++i) {
      Ref<Component> entry = list[i];
      Component* component = entry.get();
      if (!component || !component->running) continue;  // re-registered when shown
      component->RunStep(step);
      if (entry && component->updates >> kind & 1) list[kept++] = entry;
    }
    list.erase(list.begin() + static_cast<std::ptrdiff_t>(kept),
               list.begin() + static_cast<std::ptrdiff_t>(count));
  };
  // After a long frame, fixed steps beyond 0.2 seconds are dropped.
  unstepped = std::min(unstepped + Time::frame, 0.2);
  // The remainder waits for later frames: if the step were 0.02, a frame of 0.05 would run two and
  // leave 0.01.
  while (unstepped >= Time::kFixedStep) {
    unstepped -= Time::kFixedStep;
    update(LifeStep::FixedUpdate);
    Run(Phase::FixedStep);
    Routines::Resume(Routines::Wait::FixedStep);
  }
  Run(Phase::Update);
  update(LifeStep::Update);
  Routines::Resume(Routines::Wait::Frame);
  RunDelayedCalls();
  start();  // before drawing, starts components added by answers or scene changes
  Run(Phase::Animate);
  update(LifeStep::LateUpdate);
  FinishDestroyed();  // else destroyed objects are drawn beside their replacements
  start();
  Run(Phase::Late);
  Run(Phase::Draw);
  Routines::Resume(Routines::Wait::EndOfFrame);
  Run(Phase::After);
  FinishDestroyed();
}

void World::Pause(bool paused) {
  isPaused = paused;
  resumed = true;
  RunStepOnAll(LifeStep::OnPause, paused);
}
void World::Focus(bool gained) { RunStepOnAll(LifeStep::OnFocus, gained); }
void World::Quit() { RunStepOnAll(LifeStep::OnQuit); }

void World::Post(std::function<void()> call) {
  std::scoped_lock lock(postedMutex);
  posted.push_back(std::move(call));
}

// Relies on DestroyNow to take the node off `roots`; otherwise the loop would not end.
void Scene::End() {
  ending = true;
  while (!roots.empty()) DestroyNow(roots.back());
}

Scene& World::PersistentScene() { return *AllScenes().front(); }
Scene& World::RunningScene() { return *AllScenes().back(); }
const std::vector<std::unique_ptr<Scene>>& World::Scenes() { return AllScenes(); }

// Only top nodes have `scene` set, so the node must leave its parent before its scene is used.
void World::KeepAcrossScenes(Node* node) {
  node->SetParent(nullptr);
  std::erase(node->scene->roots, node);
  node->scene = &PersistentScene();
  node->scene->roots.push_back(node);
  node->Refresh();  // the node's old scene may be ending
}

Scene* World::FindScene(std::string_view name) {
  for (auto& scene : AllScenes())
    if (scene->name == name) return scene.get();
  return nullptr;
}

Scene& World::Open(std::string name, bool additive) {
  auto& scenes = AllScenes();
  std::size_t before = scenes.size();
  // Added before the old scenes end, so top nodes created during their removal go to the new one.
  auto& opened = *scenes.emplace_back(std::make_unique<Scene>(std::move(name)));
  if (!additive)
    for (std::size_t i = before; i-- > 1;) {
      scenes[i]->End();
      scenes.erase(scenes.begin() + static_cast<std::ptrdiff_t>(i));
    }
  return opened;
}

void World::Close(std::string_view name) {
  auto& scenes = AllScenes();
  for (std::size_t i = 1; i < scenes.size(); ++i)
    if (scenes[i]->name == name) {
      scenes[i]->End();
      scenes.erase(scenes.begin() + static_cast<std::ptrdiff_t>(i));
      return;
    }
}

void World::Clear() {
  auto& scenes = AllScenes();
  while (scenes.size() > 1) Close(scenes.back()->name);
  PersistentScene().End();
  FinishDestroyed();
  PersistentScene().ending = false;  // for reuse
}

Maybe<Node> World::Find(std::string_view path) {
  std::string_view first = path.substr(path.starts_with('/') ? 1 : 0);
  // Taken before `first` is cut: "/TopUI/Camera" gives `first` "TopUI" and `rest` "Camera".
  std::string_view rest =
      first.find('/') == std::string_view::npos ? std::string_view() : first.substr(first.find('/') + 1);
  bool atTop = path.starts_with('/');
  first = first.substr(0, first.find('/'));
  std::function<Node*(const std::vector<Node*>&)> search = [&](const std::vector<Node*>& nodes) -> Node* {
    for (auto* node : nodes) {
      // A hidden node hides everything below it, so its whole branch is skipped.
      if (!node->IsActive()) continue;
      if (node->name == first) {
        // If the rest of the path is missing or hidden here, the search goes on with other nodes.
        Node* found = rest.empty() ? node : node->Find(rest).get();
        if (found && found->IsActive()) return found;
      }
      if (!atTop)
        if (Node* found = search(node->Children())) return found;
    }
    return nullptr;
  };
  for (auto& scene : AllScenes())
    if (Node* found = search(scene->roots)) return found;
  return nullptr;
}

Maybe<Node> World::FindByTag(std::string_view tag) {
  Node* result = nullptr;
  // Visit cannot stop early, so `!result` keeps the first match.
  for (auto& scene : AllScenes())
    for (auto* root : scene->roots)
      root->Visit([&](const Node& node) {
        if (!result && node.IsActive() && node.tag == tag) result = const_cast<Node*>(&node);
      });
  return result;
}
