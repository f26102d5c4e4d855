/*
 * Keeps the delayed calls of all components in one heap and switches single components on and off.
 * RunDelayedCalls takes the due calls in order of time, calls their methods by name and hands a
 * returned routine to Run. Refresh sets `running`, which decides whether Run gives a routine this
 * component as its owner.
 */
#include "engine/objects/component.hpp"

#include <algorithm>

#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"

struct ComponentFields {
  static constexpr reflect::Field enabled{"enabled", &reflect::TypeOf<bool>::type,
                                          __builtin_offsetof(Component, enabled)};
};
CLASS(Component, Object);
static constinit const reflect::ClassEntry componentFields{
    &typeid(Component), nullptr, nullptr, nullptr, false, &ComponentFields::enabled, 1};
REFLECT_KEEP("scripted_classes") const reflect::ClassEntry* const componentFieldsEntry = &componentFields;
METHODS(Component, GetNode, SetEnabled, IsActive, StartRoutine, StopRoutine, StopAllRoutines, CallLater,
        CancelCalls, IsCallPending);

namespace {

struct DelayedCall {
  Ref<Component> component;
  std::string method;
  double at, every;
  std::uint64_t order;
  std::uint64_t round;  // `thisRound` when it was requested
  bool cancelled = false;
};
std::vector<std::shared_ptr<DelayedCall>> calls;  // a heap, the next call first
std::uint64_t lastOrder = 0, thisRound = 0;
constexpr double kShortestRepeat = 0.001;

// The heap functions put the greatest element in front, so comparing by later time puts the next
// call there. With equal times the lower `order`, requested first, wins.
bool IsLater(const std::shared_ptr<DelayedCall>& a, const std::shared_ptr<DelayedCall>& b) {
  return a->at != b->at ? a->at > b->at : a->order > b->order;
}

}  // namespace

void RunDelayedCalls() {
  ++thisRound;  // calls requested from now on run in the next frame, or self-repeating ones would never end
  while (!calls.empty() && calls.front()->at <= Time::Game() && calls.front()->round != thisRound) {
    std::pop_heap(calls.begin(), calls.end(), IsLater);
    auto call = std::move(calls.back());
    calls.pop_back();
    Component* component = call->component.get();
    // Cancelled calls and calls of destroyed components leave the heap only here, and are not
    // repeated.
    if (!component || call->cancelled) continue;
    // Queued before the method runs, so that the method can cancel its own repeats.
    if (call->every > 0) {
      auto next = std::make_shared<DelayedCall>(*call);
      // Counts from the planned time, not from now, and the copy keeps its old round: with `at`
      // 1.0, `every` 0.25 and a game time of 1.5, this loop runs the call three times, for 1.0,
      // 1.25 and 1.5.
      next->at += std::max(call->every, kShortestRepeat);
      next->order = ++lastOrder;
      calls.push_back(std::move(next));
      std::push_heap(calls.begin(), calls.end(), IsLater);
    }
    RunGuarded(component->StepName(call->method), [&] {
      const Value result = component->CallByName(call->method, {});
      if (result.Is<Routine>()) component->Run(result.To<Routine>(), call->method);
    });
  }
}

void Component::CallLater(std::string_view method, double seconds, double every) {
  calls.push_back(std::make_shared<DelayedCall>(DelayedCall{
      this, std::string(method), Time::Game() + std::max(0.0, seconds), every, ++lastOrder, thisRound}));
  std::push_heap(calls.begin(), calls.end(), IsLater);
}

void Component::CancelCalls(std::string_view method) {
  // Marks the calls instead of erasing them, which would break the heap order.
  for (auto& call : calls)
    if (call->component.get() == this && (method.empty() || call->method == method)) call->cancelled = true;
}

bool Component::IsCallPending(std::string_view method) const {
  return std::any_of(calls.begin(), calls.end(), [&](auto& call) {
    return !call->cancelled && call->component.get() == this && call->method == method;
  });
}

RoutineHandle Component::Run(Routine routine, std::string_view name) {
  return Routines::Start(running || !node ? this : nullptr, std::move(routine), name);
}

Value Component::CallByName(std::string_view method, const std::vector<Value>& arguments) {
  return reflect::Call(this, method, arguments);
}

RoutineHandle Component::StartRoutine(const Value& routine, Value argument) {
  // Checked before CallByName, so that no code of the method runs on an inactive component.
  if (!running) return Routines::Start(nullptr, {});
  if (!routine.Is<std::string>()) return Run(routine.To<Routine>(), "of a script");
  std::vector<Value> arguments;
  if (!argument.IsNone()) arguments.push_back(std::move(argument));
  const std::string& method = reflect::ToText(routine);
  return Run(CallByName(method, arguments).To<Routine>(), method);
}

void Component::StopRoutine(const Value& routine) {
  if (routine.Is<std::string>()) return Routines::Stop(this, reflect::ToText(routine));
  Routines::Stop(routine.To<RoutineHandle>());
}

void Component::SetEnabled(bool on) {
  if (enabled == on) return;
  enabled = on;
  // Before Wake only the flag changes; the node applies it after waking.
  if (woken) Refresh(node->IsActive());
}

void Component::Refresh(bool active) {
  bool run = active && enabled;
  if (run == running) return;
  running = run;
  if (run) {
    RunStep(LifeStep::OnEnable);
    // OnEnable may disable the component again, and the nested Refresh has then already run
    // OnDisable.
    if (running) World::RegisterForUpdates(this);
  } else {
    RunStep(LifeStep::OnDisable);
    Routines::Stop(this);
  }
}

std::string Component::StepName(std::string_view step) const {
  return reflect::ScriptName(typeid(*this)) + "." + std::string(step) + (node ? " at " + node->Path() : "");
}
