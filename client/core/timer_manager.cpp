#include "client/core/timer_manager.hpp"

#include <algorithm>

#include "engine/base/log.hpp"
#include "engine/base/reflect.hpp"
#include "engine/base/time.hpp"

CLASS(TimerManager, LuaObjectBase);
METHODS(TimerManager, AddTimer, AddFarmeTimer, DelTimer);

void TimerManager::Add(Timer timer) {
  std::scoped_lock lock(mutex);
  timers.push_back(std::make_shared<Timer>(std::move(timer)));
}

void TimerManager::AddTimer(float waitTime, TimerFinish callBack, Args pars) {
  Add({Time::Real() + waitTime, 0, std::move(callBack), std::move(pars)});
}

void TimerManager::AddFarmeTimer(int farmeCount, TimerFinish callBack, Args pars) {
  Add({0, updates + farmeCount + 1, std::move(callBack), std::move(pars)});
}

void TimerManager::DelTimer(TimerFinish callBack) {
  std::scoped_lock lock(mutex);
  for (auto& timer : timers)
    if (timer->callBack == callBack) timer->dropped = true;
}

void TimerManager::Update() {
  ++updates;
  double now = Time::Real();
  std::vector<std::shared_ptr<Timer>> due;
  {
    std::scoped_lock lock(mutex);
    auto isDue = [&](auto& timer) {
      return timer->dropped || (timer->update ? timer->update <= updates : timer->at <= now);
    };
    auto firstLater = std::stable_partition(timers.begin(), timers.end(), isDue);
    due.assign(timers.begin(), firstLater);
    timers.erase(timers.begin(), firstLater);
  }
  for (auto& timer : due)
    if (!timer->dropped) Guarded("a timer", [&] { timer->callBack(timer->pars); });
}
