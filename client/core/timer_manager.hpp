#pragma once
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

#include "client/core/callbacks.hpp"
#include "client/core/singleton.hpp"

// One-shot timers of the main thread, checked once per update. They use real time, which is independent of
// the wall clock. Any thread may add and drop them.
class TimerManager : public Singleton<TimerManager> {
 public:
  TimerManager();
  ~TimerManager() override;

  void AddTimer(float waitTime, TimerFinish callBack, Args pars = nullptr);
  void AddFarmeTimer(int farmeCount, TimerFinish callBack,
                     Args pars = nullptr);  // at the (farmeCount + 1)th update
  // Drops the pending timers of `callBack`. Timers added afterwards fire, even if added in the same frame.
  void DelTimer(TimerFinish callBack);
  void Update();

 private:
  struct Timer {
    double at = 0;            // when due, by Time::Real; unused if `update` is set
    std::int64_t update = 0;  // number of the update that runs it
    TimerFinish callBack;
    Args pars;
  };
  std::optional<Timer> TakeDueTimer();
  std::mutex mutex;
  std::vector<Timer> timers;
  std::deque<Timer> due;  // not yet called by the running update
  std::int64_t updates = 0;
};
