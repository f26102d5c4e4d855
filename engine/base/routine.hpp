#pragma once
// Routines are coroutines that wait between steps: `co_await NextFrame()`, `Seconds(0.5)`, `EndOfFrame()`,
// `FixedStep()`, `Until(test)`, or another routine. The first step runs inside the call that starts it; a
// routine ends with its owner, and with the object whose method it is. Then a routine that awaits it goes on.
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <queue>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/base/object.hpp"

// The replaced method whose own body is about to be called.
inline constinit thread_local const void* calledBody = nullptr;

// A started routine and the nested ones that it awaits.
class RunningRoutine {
 public:
  bool IsDone() const { return !outermost; }
  std::string_view Name() const { return name; }

 private:
  friend class Routines;
  friend class Routine;
  Ref<Object> owner;
  std::string name;
  std::coroutine_handle<> outermost, innermost;
  bool stopped = false, running = false;
};
using RoutineHandle = std::shared_ptr<RunningRoutine>;

class [[nodiscard]] Routine {
 public:
  struct promise_type {
    RunningRoutine* run = nullptr;
    std::coroutine_handle<> parent;
    std::exception_ptr error;
    const void* bodyOf = std::exchange(calledBody, nullptr);  // method whose own body runs, if replaced
    const Handle self;                                        // the object whose method this is, if any
    promise_type() = default;
    template <class Self, class... A>
      requires std::is_base_of_v<Object, Self>
    explicit promise_type(const Self& self, const A&...) : self(self.Object::handle) {}
    bool HasLostObject() const { return self && !Handle::Find(self); }
    Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception() { error = std::current_exception(); }
  };
  using Frame = std::coroutine_handle<promise_type>;

  Routine() = default;  // does nothing
  Routine(Routine&& other) noexcept : frame(std::exchange(other.frame, {})) {}
  Routine& operator=(Routine&& other) noexcept {
    std::swap(frame, other.frame);
    return *this;
  }
  ~Routine() {
    if (frame) frame.destroy();
  }

  bool await_ready() const { return !frame; }
  void await_suspend(Frame parent);
  void await_resume() {
    if (frame && frame.promise().error) std::rethrow_exception(frame.promise().error);
  }

 private:
  friend class Routines;
  explicit Routine(Frame frame) : frame(frame) {}
  Frame frame;
};

// Routines outlive their call, so arguments must be values, and objects Refs. A lambda's captures would
// dangle.
namespace routine_rules {
template <class T>
constexpr bool isValue = !std::is_reference_v<T> && !std::is_same_v<T, std::string_view> &&
                         !(std::is_pointer_v<T> && std::is_class_v<std::remove_pointer_t<T>>);
template <class T>
constexpr bool isHost = false;  // false for lambdas: their type is incomplete here
template <class T>
  requires requires { sizeof(T); }
constexpr bool isHost<T&> = std::is_base_of_v<Object, T>;
template <class First, class... Rest>
constexpr bool AreArgumentsSafe() {
  return (isValue<First> || isHost<First>) && (isValue<Rest> && ...);
}
}  // namespace routine_rules

template <class... A>
struct std::coroutine_traits<Routine, A...> {
  static_assert(sizeof...(A) == 0 || routine_rules::AreArgumentsSafe<A...>(),
                "a routine takes its arguments by value, objects as Ref, and is never a lambda");
  using promise_type = Routine::promise_type;
};

// All running routines. Steps run on the main thread.
class Routines {
 public:
  enum class Wait { Frame, FixedStep, EndOfFrame };

  static RoutineHandle Start(Object* owner, Routine routine, std::string_view name = {});
  static void Stop(const RoutineHandle& routine);
  static void Stop(Object* owner, std::string_view name = {});  // stops only routines called `name`, if set
  static bool IsRunning(Object* owner, std::string_view name);
  static bool IsRunningBodyOf(const void* method);  // true while the running routine is the body of `method`

  static void Resume(Wait wait);  // Frame also resumes routines whose seconds are over

  // The running routine. Awaitables pass it to Wake.
  static const RoutineHandle& Current();
  static void Wake(RoutineHandle routine, Wait wait);
  static void Wake(RoutineHandle routine, double seconds);  // `seconds` of game time

 private:
  static void Step(const RoutineHandle& routine);
  static void Finish(RunningRoutine& routine);
};

namespace routine_waits {
template <Routines::Wait wait>
struct For {
  bool await_ready() const { return false; }
  void await_suspend(std::coroutine_handle<>) const { Routines::Wake(Routines::Current(), wait); }
  void await_resume() const {}
};
}  // namespace routine_waits

using NextFrame = routine_waits::For<Routines::Wait::Frame>;
using FixedStep = routine_waits::For<Routines::Wait::FixedStep>;
using EndOfFrame = routine_waits::For<Routines::Wait::EndOfFrame>;  // after drawing

struct Seconds {  // in game time; 0 or less is the next frame
  explicit Seconds(double seconds) : seconds(seconds) {}
  bool await_ready() const { return false; }
  void await_suspend(std::coroutine_handle<>) const { Routines::Wake(Routines::Current(), seconds); }
  void await_resume() const {}
  double seconds;
};

Routine Until(std::function<bool()> test);  // tested at once, then once per frame
