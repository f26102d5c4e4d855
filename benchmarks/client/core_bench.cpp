/*
 * Times the client's shared event dispatcher with handlers that only increment a counter, so the
 * figure is mostly the cost of dispatching.
 */
#include "benchmarks/bench.hpp"
#include "client/core/client_msg_dispatcher.hpp"

namespace {
struct Listener : Object {
  int heard = 0;
  void Hear(Args) { ++heard; }
};
}  // namespace

// Measures the mean time to dispatch an event to ten listeners.
BENCH(event_ten_listeners, "ns") {
  auto& events = ClientMsgDispatcher::Instance();
  // Owns the listeners, which are registered by raw pointer, so they must outlive the dispatches.
  std::vector<std::unique_ptr<Listener>> listeners;
  for (int i = 0; i < 10; ++i) {
    listeners.push_back(std::make_unique<Listener>());
    events.Register(MH_Chat, MA_Refresh, {listeners.back().get(), &Listener::Hear});
  }
  Args pars{1};
  double event = Nanoseconds([&] { events.Dispatch(MH_Chat, MA_Refresh, pars); });
  Singletons::Clear();
  return event;
}
