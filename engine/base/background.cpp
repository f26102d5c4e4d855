#include "engine/base/background.hpp"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "engine/base/log.hpp"

namespace {

class Tasks {
 public:
  ~Tasks() {
    std::unique_lock lock(mutex);
    none.wait_for(lock, std::chrono::seconds(5), [&] { return running == 0; });
  }
  void Start(std::function<void()> task) {
    {
      std::scoped_lock lock(mutex);
      ++running;
    }
    std::thread([this, task = std::move(task)]() mutable {
      RunGuarded("a task in the background", task);
      task = nullptr;
      std::scoped_lock lock(mutex);
      --running;
      none.notify_all();
    }).detach();
  }

 private:
  std::mutex mutex;
  std::condition_variable none;
  int running = 0;
};

}  // namespace

void RunInBackground(std::function<void()> task) {
  static Tasks tasks;
  tasks.Start(std::move(task));
}
