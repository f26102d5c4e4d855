// The steps of a component's life. All go through RunStep, so scripts can replace or extend any of them.
#include "engine/objects/component.hpp"

// OnEnable is missing here because it is registered by hand below, with EnableByScript as its
// body.
METHODS(Component, Wake, Start, Update, LateUpdate, FixedUpdate, OnDisable, OnDestroy, OnPause, OnFocus,
        OnQuit, OnVisible, OnTriggerEnter, OnTriggerExit, OnClick, OnPress, OnDrag);

namespace {

// In the order of LifeStep, since NameOf uses the step as an index and LifeStepNamed turns the
// index back into a step. The assertion checks only the count, not the order.
constexpr const char* kNames[] = {"Update",  "LateUpdate", "FixedUpdate",    "Wake",          "OnEnable",
                                  "Start",   "OnDisable",  "OnDestroy",      "OnPause",       "OnFocus",
                                  "OnQuit",  "OnVisible",  "OnTriggerEnter", "OnTriggerExit", "OnClick",
                                  "OnPress", "OnDrag"};
static_assert(std::size(kNames) == static_cast<int>(LifeStep::OnDrag) + 1);

// One map for each step, keyed by the exact class: a replacement for a base class does not reach
// components of a derived class.
std::unordered_map<const reflect::ClassInfo*, std::shared_ptr<ScriptFunction>> replaced[std::size(kNames)];

// Components that may have run OnEnable without OnDisable: a script called OnEnable while they were inactive,
// or replaced OnDisable. Many register themselves in OnEnable, so `End` calls OnDisable.
std::set<Component*> mayBeRegistered;

// Such a call does not set `running`, so a later Refresh(false) would find no change and skip
// OnDisable.
void EnableByScript(Object* object, void**, void*) {
  auto* component = static_cast<Component*>(object);
  if (!component->IsActive()) mayBeRegistered.insert(component);
  component->OnEnable();
}
constinit reflect::Method onEnable{.owner = &typeid(Component),
                                   .name = "OnEnable",
                                   .types = reflect::Bound<&Component::OnEnable>::types,
                                   .body = &EnableByScript,
                                   .count = 0,
                                   .isStatic = false,
                                   .fixed = true};
REFLECT_KEEP("scripted_methods") reflect::Method* const onEnableEntry = &onEnable;

}  // namespace

const char* NameOf(LifeStep step) { return kNames[static_cast<int>(step)]; }

std::optional<LifeStep> LifeStepNamed(std::string_view name) {
  auto found = std::ranges::find(kNames, name);
  if (found == std::end(kNames)) return std::nullopt;
  return static_cast<LifeStep>(found - kNames);
}

void Component::ReplaceStep(const reflect::ClassInfo& of, LifeStep step,
                            std::shared_ptr<ScriptFunction> body) {
  // Without a body, the class gets its own method back.
  auto& bodies = replaced[static_cast<int>(step)];
  if (body)
    bodies[&of] = std::move(body);
  else
    bodies.erase(&of);
}

void Component::ForgetReplacedSteps() {
  for (auto& bodies : replaced) bodies.clear();
}

// Runs the two parts under separate guards, so an exception in the class's own or replaced step
// does not keep the script object's step from running.
void Component::RunStep(LifeStep step, const Value& argument) {
  auto guarded = [&](auto part) {  // catches by itself, as StepName is slow and only needed on errors
    try {
      part();
    } catch (const std::exception& error) {
      WriteLog(LogLevel::Exception, StepName(NameOf(step)) + ": " + error.what());
    }
  };
  guarded([&] {
    auto& bodies = replaced[static_cast<int>(step)];
    if (bodies.empty()) return RunOwnStep(step, argument);
    if (!knownClass) knownClass = &reflect::ClassInfo::Of(this);
    auto found = bodies.find(knownClass);
    if (found == bodies.end()) return RunOwnStep(step, argument);
    auto body = found->second;  // kept alive: it may unregister itself
    if (step == LifeStep::OnDisable) mayBeRegistered.insert(this);
    auto wanted = updates;
    (*body)(this, argument);
    updates = wanted;  // the default method, which `body` may call, ends updates
  });
  // The first part may have ended the component.
  if (!Handle::Find(handle)) return;
  // Update, LateUpdate and FixedUpdate give the bits 1, 2 and 4, as their default methods clear
  // them; later steps give 0 and leave `updates` alone.
  const int bit = step <= LifeStep::FixedUpdate ? 1 << static_cast<int>(step) : 0;
  // Say Update is not overridden: the default has turned `updates` from 7 into 6. If the script
  // object has an Update, the bit set below stays and the value is 7 again; if not, 6 comes back.
  const auto wanted = updates;
  updates |= bit;  // keeps updating, also after an error
  guarded([&] {
    if (!RunScriptStep(step, argument)) updates = wanted;
  });
}

void Component::End() {
  static std::vector<Component*> leaving;  // components in OnDestroy, which may destroy them again
  if (woken) Refresh(false);
  // OnDisable may already have ended the component, and OnDestroy may call End again; both would
  // run OnDestroy twice.
  if (woken && Handle::Find(handle) && !std::ranges::count(leaving, this)) {
    leaving.push_back(this);
    RunStep(LifeStep::OnDestroy);
    leaving.pop_back();
  }
  if (node) std::erase(node->components, this);
  // `woken` is cleared first, so that SetEnabled called by this last OnDisable cannot enable the
  // component once more.
  if (std::exchange(woken, false)) Refresh(false);  // OnDestroy may have enabled it again
  // Calls the class's own method directly, since RunStep would pick the replacement again.
  if (mayBeRegistered.erase(this)) RunGuarded(StepName("OnDisable"), [this] { OnDisable(); });
}

void Component::RunOwnStep(LifeStep step, const Value& argument) {
  switch (step) {
    case LifeStep::Update:
      return Update();
    case LifeStep::LateUpdate:
      return LateUpdate();
    case LifeStep::FixedUpdate:
      return FixedUpdate();
    case LifeStep::Wake:
      return Wake();
    case LifeStep::OnEnable:
      return OnEnable();
    case LifeStep::Start:
      return Start();
    case LifeStep::OnDisable:
      return OnDisable();
    case LifeStep::OnDestroy:
      return OnDestroy();
    case LifeStep::OnQuit:
      return OnQuit();
    case LifeStep::OnClick:
      return OnClick();
    case LifeStep::OnPause:
      return OnPause(argument.To<bool>());
    case LifeStep::OnFocus:
      return OnFocus(argument.To<bool>());
    case LifeStep::OnVisible:
      return OnVisible(argument.To<bool>());
    case LifeStep::OnPress:
      return OnPress(argument.To<bool>());
    case LifeStep::OnTriggerEnter:
      return OnTriggerEnter(argument.To<Component*>());
    case LifeStep::OnTriggerExit:
      return OnTriggerExit(argument.To<Component*>());
    case LifeStep::OnDrag:
      return OnDrag(argument.To<Vector2>());
  }
}
