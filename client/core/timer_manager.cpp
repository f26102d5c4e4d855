/*
 * Keeps one-shot timers until they are due and calls them from Update. Under the lock, Update
 * moves due timers from `timers` to `due`; TakeDueTimer then hands them out singly. Each callback
 * runs without the lock, so it may add or drop timers itself.
 */
#include "client/core/timer_manager.hpp"

#include <algorithm>

#include "engine/base/log.hpp"
#include "engine/base/reflect.hpp"
#include "engine/base/time.hpp"

CLASS(TimerManager, LuaObjectBase);
METHODS(TimerManager, AddTimer, AddFarmeTimer, DelTimer);

TimerManager::TimerManager() = default;
TimerManager::~TimerManager() = default;

void TimerManager::AddTimer(float waitTime, TimerFinish callBack, Args pars) {
  std::scoped_lock lock(mutex);
  timers.push_back({Time::Real() + waitTime, 0, std::move(callBack), std::move(pars)});
}

void TimerManager::AddFarmeTimer(int farmeCount, TimerFinish callBack, Args pars) {
  std::scoped_lock lock(mutex);
  // At update 10, a count of 1 gives 12: the second update from now runs it. An `update` of 0
  // would mean a timer by time.
  timers.push_back({0, updates + farmeCount + 1, std::move(callBack), std::move(pars)});
}

void TimerManager::DelTimer(TimerFinish callBack) {
  std::vector<Timer> dropped;  // destroyed after unlocking
  std::scoped_lock lock(mutex);
  auto drop = [&](auto& list) {
    auto first = std::stable_partition(list.begin(), list.end(),
                                       [&](auto& timer) { return !(timer.callBack == callBack); });
    std::move(first, list.end(), std::back_inserter(dropped));
    list.erase(first, list.end());
  };
  drop(timers);
  // Lets a callback drop a timer that is due in the same update but not yet called.
  drop(due);
}

void TimerManager::Update() {
  double now = Time::Real();
  {
    std::scoped_lock lock(mutex);
    ++updates;
    auto isLater = [&](auto& timer) { return timer.update ? timer.update > updates : timer.at > now; };
    // The stable partition keeps timers that fall due together in the order of adding.
    auto firstDue = std::stable_partition(timers.begin(), timers.end(), isLater);
    std::move(firstDue, timers.end(), std::back_inserter(due));
    timers.erase(firstDue, timers.end());
  }
  while (auto timer = TakeDueTimer()) RunGuarded("a timer", [&] { timer->callBack(timer->pars); });
}

std::optional<TimerManager::Timer> TimerManager::TakeDueTimer() {
  std::scoped_lock lock(mutex);
  if (due.empty()) return std::nullopt;
  auto next = std::move(due.front());
  due.pop_front();
  return next;
}
