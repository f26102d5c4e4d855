/*
 * Runs coroutines step by step, with queues that all functions here share. Start lists a run under
 * its owner and takes its first step; a step that waits hands Current() to Wake, and Resume steps
 * what was queued. Step follows the chain of awaited frames, and Finish unlists the run and
 * destroys it.
 */
#include "engine/base/routine.hpp"

#include "engine/base/log.hpp"
#include "engine/base/routines_end.hpp"
#include "engine/base/time.hpp"

namespace {

// The queue puts the greatest element on top, so the comparison is reversed: of times 2.0 and 3.0,
// 2.0 counts as greater and wakes first.
struct Sleeper {
  double at;
  std::uint64_t order;
  RoutineHandle routine;
  bool operator<(const Sleeper& other) const { return at != other.at ? at > other.at : order > other.order; }
};

std::vector<RoutineHandle> waiting[3], due;
std::priority_queue<Sleeper> asleep;
std::uint64_t lastOrder = 0;
std::unordered_map<std::uint32_t, std::vector<RoutineHandle>> byOwner;
RoutineHandle current;

Routine::Frame FrameAt(std::coroutine_handle<> frame) {
  return Routine::Frame::from_address(frame.address());
}

// Returns the outermost routine whose object is gone, from `frame` outwards; null if there is none.
Routine::Frame OutermostOrphan(Routine::Frame frame) {
  Routine::Frame found;
  for (; frame; frame = FrameAt(frame.promise().parent))
    if (frame.promise().HasLostObject()) found = frame;
  return found;
}

}  // namespace

// Only links the frames. The awaited one is still at its initial suspension; Step sees that
// `innermost` has changed and resumes it.
void Routine::await_suspend(Frame parent) {
  RunningRoutine* run = parent.promise().run;
  frame.promise().parent = parent;
  frame.promise().run = run;
  run->innermost = frame;
}

RoutineHandle Routines::Start(Object* owner, Routine routine, std::string_view name) {
  static const bool registered = (WhenDestroyed([](Object* object) { Stop(object); }), true);
  static_cast<void>(registered);
  auto run = std::make_shared<RunningRoutine>();
  run->name = name;
  if (!routine.frame || !owner || !Handle::Find(owner->handle)) return run;
  run->owner = owner;
  // Taken out of `routine`, whose destructor would otherwise destroy it; from here on Finish does
  // that.
  auto frame = std::exchange(routine.frame, {});
  frame.promise().run = run.get();
  run->outermost = run->innermost = frame;
  byOwner[owner->handle.id].push_back(run);
  Step(run);
  return run;
}

void Routines::Stop(const RoutineHandle& routine) {
  if (!routine || routine->stopped) return;
  routine->stopped = true;
  if (!routine->running) Finish(*routine);  // else it ends after its current step
}

void Routines::Stop(Object* owner, std::string_view name) {
  auto found = byOwner.find(owner->handle.id);
  if (found == byOwner.end()) return;
  // A copy, since Finish erases from this list and may erase the map entry with it.
  auto routines = found->second;
  for (auto& routine : routines)
    if (name.empty() || name == routine->name) Stop(routine);
}

void StopAllRoutines() {
  for (auto all = byOwner; auto& [owner, routines] : all)
    for (auto& routine : routines) Routines::Stop(routine);
}

bool Routines::IsRunning(Object* owner, std::string_view name) {
  auto found = byOwner.find(owner->handle.id);
  return found != byOwner.end() && std::any_of(found->second.begin(), found->second.end(),
                                               [&](auto& r) { return r->name == name && !r->stopped; });
}

bool Routines::IsRunningBodyOf(const void* method) {
  return Routine::Frame::from_address(current->innermost.address()).promise().bodyOf == method;
}

void Routines::Resume(Wait wait) {
  // The swap leaves the waiting list empty. Routines that wait again during the loop below join
  // that list, so they run at the next Resume, not in this one.
  due.swap(waiting[static_cast<int>(wait)]);
  if (wait == Wait::Frame)
    while (!asleep.empty() && asleep.top().at <= Time::Game()) {
      due.push_back(asleep.top().routine);
      asleep.pop();
    }
  for (std::size_t i = 0; i < due.size(); ++i) Step(due[i]);
  due.clear();
}

const RoutineHandle& Routines::Current() { return current; }

void Routines::Wake(RoutineHandle routine, Wait wait) {
  waiting[static_cast<int>(wait)].push_back(std::move(routine));
}

void Routines::Wake(RoutineHandle routine, double seconds) {
  if (seconds <= 0) return Wake(std::move(routine), Wait::Frame);
  asleep.push({Time::Game() + seconds, lastOrder++, std::move(routine)});
}

void Routines::Finish(RunningRoutine& run) {
  // Emptied first, so that a second call, even from a destructor run below, returns at once.
  auto frame = std::exchange(run.outermost, {});
  if (!frame) return;
  auto found = byOwner.find(run.owner.handle().id);
  if (found != byOwner.end()) {
    std::erase_if(found->second, [&](auto& routine) { return routine.get() == &run; });
    if (found->second.empty()) byOwner.erase(found);
  }
  // An awaited Routine held in this frame destroys its own frame in turn.
  frame.destroy();
}

void Routines::Step(const RoutineHandle& handle) {
  RoutineHandle run = handle;  // keeps it alive: the lists may change
  if (run->stopped || !run->outermost) return;
  // A step may start another routine, whose first step then nests in this one; hence `current` is
  // restored below.
  RoutineHandle before = std::exchange(current, run);
  run->running = true;
  for (;;) {  // a loop, not recursion, to save stack
    const auto innermost = Routine::Frame::from_address(run->innermost.address());
    const auto orphan = OutermostOrphan(innermost);
    // An orphan is not resumed: it counts as finished, and its parent goes on.
    const auto frame = orphan ? orphan : innermost;
    if (!orphan) frame.resume();
    if (run->stopped) break;
    // When A awaits B, the first pass resumes A and finds B in `innermost`; the second resumes B.
    if (!orphan && run->innermost != frame) continue;  // awaits another routine: runs its first step
    if (!orphan && !frame.done()) break;               // awaits a frame or time
    if (auto parent = frame.promise().parent) {
      // On the next pass, await_resume rethrows the nested routine's error, if any, inside the
      // parent.
      run->innermost = parent;
      continue;
    }
    if (frame.promise().error)
      RunGuarded("routine " + run->name, [&] { std::rethrow_exception(frame.promise().error); });
    run->stopped = true;
    break;
  }
  run->running = false;
  current = before;
  if (run->stopped) Finish(*run);
}

Routine Until(std::function<bool()> test) {
  while (!test()) co_await NextFrame();
}
