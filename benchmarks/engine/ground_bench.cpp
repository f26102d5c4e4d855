// Measures mechanisms that all code uses: replaceable methods, routines and script calls.
#include "benchmarks/bench.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"

class BenchedObject : public Component {
 public:
  // Both methods are aligned to cache lines, so that their addresses do not affect the comparison.
  [[gnu::noinline, gnu::aligned(64)]] int Plain(int by) { return n + by; }
  [[gnu::noinline, gnu::aligned(64)]] int Replaceable(int by) {
    SCRIPTED(BenchedObject, Replaceable, by);
    return n + by;
  }
  Routine Sleep() { co_await Seconds(1e9); }
  int n = 0;
};
CLASS(BenchedObject, Component);

// Measures the extra time to call a method that scripts
// may replace, but have not, compared to a plain method.
BENCH(replaceable_call_extra, "ns") {
  BenchedObject object;
  double plain = Nanoseconds([&] { object.Plain(1); }, 50000000);
  return Nanoseconds([&] { object.Replaceable(1); }, 50000000) - plain;
}

// Measures a frame with 10,000 sleeping routines. Returns the fastest of 100 frames.
BENCH(sleeping_routines, "ms") {
  auto* object = (new Node("sleepers"))->Add<BenchedObject>();
  for (int i = 0; i < 10000; ++i) object->Run(object->Sleep());
  double frame = SecondsOf([] { World::Frame(0.01); }, 100) * 1000;
  World::Clear();
  return frame;
}

// Measures the mean time of a script's call of a client method.
BENCH(script_call, "ns") {
  Script::Start(nullptr);
  auto* object = new BenchedObject;
  Script::SetGlobal("object", Value(object));
  Script::Run("function calls() for i = 1, 1000 do object:Replaceable(1) end end", "bench");
  auto calls = Script::Global("calls").To<std::shared_ptr<ScriptFunction>>();
  double call = Nanoseconds([&] { (*calls)(); }, 100) / 1000;
  DestroyNow(object);
  FinishDestroyed();
  Script::Stop();
  return call;
}
